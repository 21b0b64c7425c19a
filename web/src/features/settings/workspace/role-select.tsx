/*
 * Draws a role menu that reports the chosen role as a typed value, and that can show a current
 * role the user isn't allowed to assign.
 */
import type { ComponentProps } from "react";
import type { WorkspaceRole } from "#core/api/records/account.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { ROLE_LABELS } from "../roles.ts";

interface RoleSelectProps extends Omit<ComponentProps<"select">, "onChange"> {
  value: WorkspaceRole;
  /** The roles to choose from. The current value is always an option too. */
  roles: WorkspaceRole[];
  onChange(role: WorkspaceRole): void;
}

export function RoleSelect({ roles, onChange, ...attributes }: RoleSelectProps) {
  // An admin's row for an owner has roles ["analyst", "viewer"] and value "owner", which gives
  // ["owner", "analyst", "viewer"]. onChange looks up selectedIndex in this array, so the options
  // must be drawn from it in the same order.
  const options = roles.includes(attributes.value) ? roles : [attributes.value, ...roles];
  return (
    <InstantSelect
      className="w-28"
      onChange={({ target }) => onChange(options[target.selectedIndex]!)}
      {...attributes}
    >
      {options.map((role) => (
        <option key={role} value={role}>
          {ROLE_LABELS[role] ?? role}
        </option>
      ))}
    </InstantSelect>
  );
}
