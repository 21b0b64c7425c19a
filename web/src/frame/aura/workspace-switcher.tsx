/*
 * Shows the current workspace as a button and opens a menu for switching to another one. The name
 * and the demo state come from useWorkspaces, and the menu's entries come from the workspaces
 * module, so this code handles just their presentation. The badge's initials are worked out from
 * the name.
 */
import { ChevronsUpDown } from "lucide-react";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { SampleIcon, useDemoWorkspaceItem, useWorkspaces, WorkspaceRadios } from "../workspaces.tsx";

export function workspaceInitials(name: string | null | undefined): string {
  // Spaces, @, dots, underscores and hyphens separate the parts. filter removes the empty strings
  // that split leaves at the edges, as in "  Northfield ".
  const parts = (name ?? "?").split(/[\s@._-]+/).filter(Boolean);
  // Spreading the string takes a whole code point, so an emoji or a rare letter isn't cut in half.
  const initials = parts.slice(0, 2).map((part) => [...part][0]);
  // "harbor.lane" gives H and L, so "HL". An empty name, or one made of separators such as "--",
  // leaves no parts and gives "?".
  return initials.join("").toUpperCase() || "?";
}

export function WorkspaceSwitcher({ collapsed }: { collapsed: boolean }) {
  const { name, isDemo } = useWorkspaces();
  const demoWorkspaceItem = useDemoWorkspaceItem();
  // CSS draws the initials from data-initials, so they aren't part of the button's text, and
  // aria-label names the workspace in both forms. The narrow form has no room for the word "Demo",
  // so a dot on the badge marks a demo workspace there.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={`Workspace: ${name}. Switch workspace`}
        className={mergeClasses(
          "flex items-center gap-2.5 rounded-ctl p-1.5 text-left transition-colors hover:bg-hover aria-expanded:bg-hover",
          collapsed ? "mx-auto" : "w-full",
        )}
      >
        <span
          aria-hidden="true"
          data-initials={workspaceInitials(name)}
          className={mergeClasses(
            "relative grid size-8 shrink-0 place-items-center rounded-[calc(var(--round-ctl)-2px)] font-semibold text-small before:content-[attr(data-initials)]",
            isDemo ? "bg-warning-soft text-warning" : "bg-well-2 text-ink",
          )}
        >
          {collapsed && isDemo && (
            <span className="absolute -top-0.5 -right-0.5 size-2 rounded-pill bg-warning ring-2 ring-rail" />
          )}
        </span>
        {!collapsed && (
          <>
            <span className="grid min-w-0 flex-1 leading-tight">
              <span title={name} className="truncate font-semibold text-body">
                {name}
              </span>
              {isDemo && (
                <span className="flex items-center gap-1 text-small text-warning">
                  <SampleIcon aria-hidden="true" className="size-3" />
                  Demo
                </span>
              )}
            </span>
            <ChevronsUpDown aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
          </>
        )}
      </DropdownMenuTrigger>
      <DropdownMenuContent className="w-64">
        <DropdownMenuLabel>Workspaces</DropdownMenuLabel>
        <WorkspaceRadios demoLabel="Sample" />
        {demoWorkspaceItem}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
