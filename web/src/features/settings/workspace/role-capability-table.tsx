/*
 * Renders a collapsible table that shows, area by area, which roles may do what. An action names
 * just its lowest role, and hasRole works out the cells from that, so the Yes cells in a row run
 * from that role to the right end. ROLE_ORDER drives both the header and the body, which keeps the
 * columns lined up. The current role only adds marks and changes no answer.
 */
import { ChevronRight } from "lucide-react";
import { useId } from "react";
import type { WorkspaceRole } from "#core/api/records/account.ts";
import { hasRole, ROLE_ORDER } from "#core/session/roles.ts";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { CAPABILITY_AREAS, type CapabilityArea, ROLE_DESCRIPTIONS, ROLE_LABELS } from "../roles.ts";

interface CurrentRoleProps {
  /**
   * Null or undefined matches no column, so the table then has no "(you)" mark and no tinted
   * cells.
   */
  currentRole?: WorkspaceRole | null;
}

export function RoleCapabilityTable({ currentRole }: CurrentRoleProps) {
  const headingId = useId();
  return (
    <details aria-labelledby={headingId} className="group/roles">
      <summary className="grid cursor-pointer list-none grid-cols-[auto_minmax(0,1fr)] items-center gap-x-2 gap-y-0.5 rounded-tag">
        <ChevronRight
          aria-hidden="true"
          className="size-4 text-ink-3 transition-transform group-open/roles:rotate-90"
        />
        <h3 id={headingId} className="font-semibold text-ink text-section">
          What each role can do
        </h3>
        <span className="col-start-2 max-w-[72ch] text-copy text-ink-2">
          Each role includes everything the roles to its left can do. Anything that changes something at
          Amazon needs an admin. Zanquill checks every action on its server; this table is generated from
          those checks.
        </span>
      </summary>
      <div className="mt-4">
        <Table stickyHeader resizableColumns={false}>
          <TableCaption className="sr-only">The lowest role for each action, by area</TableCaption>
          <TableHeader>
            <TableRow>
              <TableHead>Action</TableHead>
              {ROLE_ORDER.map((role) => (
                <TableHead
                  key={role}
                  title={ROLE_DESCRIPTIONS[role]}
                  className="w-20 text-center! @max-lg/table:w-14 @max-lg/table:px-1!"
                >
                  {ROLE_LABELS[role]}
                  <span className="sr-only">: {ROLE_DESCRIPTIONS[role]}</span>
                  {role === currentRole && <span className="block font-normal text-meta">(you)</span>}
                </TableHead>
              ))}
            </TableRow>
          </TableHeader>
          {CAPABILITY_AREAS.map((area) => (
            <AreaRows key={area.key} area={area} currentRole={currentRole} />
          ))}
        </Table>
      </div>
    </details>
  );
}

/**
 * Without a note, null is passed through and no empty line is left under the title or label.
 */
const Note = ({ children }: { children: string | null }) =>
  children && <span className="block font-normal text-ink-3 text-meta">{children}</span>;

/**
 * An area gets its own tbody because the heading's rowgroup scope covers the rows of the tbody
 * it's in. The heading spans the action column plus one column per role, so four roles give a
 * colSpan of 5. data-own becomes undefined for other columns because React would write false out
 * as "false", and the data-own: style matches the attribute's presence. Labels serve as row keys,
 * so two actions in one area can't share a label.
 */
const AreaRows = ({ area, currentRole }: CurrentRoleProps & { area: CapabilityArea }) => (
  <TableBody>
    <tr>
      <th
        scope="rowgroup"
        colSpan={ROLE_ORDER.length + 1}
        className="border-rule border-b px-2 pt-5 pb-2 text-left font-semibold text-copy text-ink aura:px-3"
      >
        {area.title}{" "}
        <span className="ml-1 font-normal text-ink-3 text-meta">{area.capabilities.length} actions</span>
        <Note>{area.note}</Note>
      </th>
    </tr>
    {area.capabilities.map(({ label, minRole, note }) => (
      <TableRow key={label}>
        <TableCell className="whitespace-normal! py-2!">
          {label}
          <Note>{note}</Note>
        </TableCell>
        {ROLE_ORDER.map((role) => (
          <TableCell
            key={role}
            data-own={role === currentRole || undefined}
            className="text-center! data-own:bg-ink/5!"
          >
            {hasRole(role, minRole) ? (
              <span className="font-medium text-positive">Yes</span>
            ) : (
              <span role="img" aria-label="No" className="text-ink-3">
                —
              </span>
            )}
          </TableCell>
        ))}
      </TableRow>
    ))}
  </TableBody>
);
