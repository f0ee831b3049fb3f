-- The page "Calendar": a list of the events that its row names and that are on. A tap on one leads to its page.

local function Listed(page)
  local events = {}
  for id in page.myInfo.InfoText:gmatch("%d+") do
    local event = CelebrationManager.GetInfo(tonumber(id))
    if event and CelebrationManager.IsActive(event, Celebration_Common.Now()) then events[#events + 1] = event end
  end
  return events
end

-- An empty calendar isn't listed.
hotfix("CelebrationLuaController", "ShouldShowPanel", function(self, now)
  return self:ShouldShowPanel(now) and #Listed(self) > 0
end)

hotfix("CelebrationLuaPanel", "Enabled", function(self)
  self.myScrollGrid:Init(self.myItemPrefab, #Listed(self))
end)

hotfix("CelebrationLuaPanel", "OnFillItem", function(self, index, item)
  local event = Listed(self)[index + 1]
  if item:Name() == self.myItemPrefab:Name() then  -- it is filled for the first time
    local function Go() CelebrationTotalPanel.Instance():SwitchTo(tonumber(item:Name():match("%d+"))) end
    item:GetComponent("Button").OnClick:Add(Go, self)
  end
  item:SetName("To" .. event.ID)
  item:GetComponent("CelebrationLuaPanelItem"):Init(self)
  item:Find("Name"):GetComponent("Label").text = LanguageManager.TextOrItself(event.Name)
  item:Find("Time"):GetComponent("Label").text = LanguageManager.TextOrItself(event.TimeDesc)
end)
