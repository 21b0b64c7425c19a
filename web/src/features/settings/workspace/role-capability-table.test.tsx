/*
 * Checks the role ranking behind the capability table and the table as rendered, from the Yes and
 * dash cells to the mark on the user's own column.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { hasRole } from "#core/session/roles.ts";
import { RoleCapabilityTable } from "./role-capability-table.tsx";

// A missing role passes nothing, and neither does "constructor", a name that plain objects inherit
// and a bare property lookup would find.
test.each([
  ["admin", "analyst", true],
  ["analyst", "admin", false],
  ["owner", "owner", true],
  [undefined, "viewer", false],
  ["constructor", "viewer", false],
] as const)("whether the role %s includes %s: %s", (role, required, passes) => {
  expect(hasRole(role, required)).toBe(passes);
});

test("says Yes for the lowest role and those above it, and marks the user's own role", () => {
  const { rerender } = render(<RoleCapabilityTable currentRole="admin" />);
  // Reads one action's row from the lowest role to the highest; slice(1) drops the cell with the
  // label.
  const answers = (label: string) =>
    [...screen.getByText(label).closest("tr")!.children].slice(1).map((cell) => cell.textContent);
  expect(answers("Grant, change or remove the admin and owner roles")).toEqual(["—", "—", "—", "Yes"]);
  expect(answers("Sync leads to Google Sheets")).toEqual(["—", "Yes", "Yes", "Yes"]);
  expect(screen.getByText("Team, billing and connections").textContent).toContain("8 actions");
  expect(screen.getByText("(you)").parentElement?.textContent).toMatch(/^Admin/);

  rerender(<RoleCapabilityTable />);
  expect(screen.queryByText("(you)")).toBeNull();
});
