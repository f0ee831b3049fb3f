-- The first module that runs. Fixes to the client's own logic are required from here, one module each.
if CelebrationLuaPanel then require("event_calendar") end
