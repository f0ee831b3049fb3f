"""Nodes of simple bodies, and their animations."""
