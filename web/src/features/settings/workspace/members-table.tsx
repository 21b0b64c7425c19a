/*
 * Draws one row per member, with a role menu that saves as soon as it changes and a removal that
 * asks first. Both writes go through useTeamWrite, which refetches members and invitations, so the
 * rows change when new members arrive as props. One blocking check per row gates both controls.
 */
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import type { WorkspaceMember } from "#core/api/records/settings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { assignableRoles, memberChangeBlockReason } from "./members.ts";
import { RoleSelect } from "./role-select.tsx";
import { useTeamWrite } from "./use-team-write.ts";

export function MembersTable({ members, me }: { members: WorkspaceMember[]; me: MeRecord }) {
  // The pending flag is shared by the whole table: while one role is being saved, every role menu
  // is disabled, so a second change can't be started from another row. The menu passes the full
  // member with only the role replaced, and send picks out the two fields the endpoint needs.
  const changeRole = useTeamWrite({
    send: ({ user_id, role }: WorkspaceMember) => endpoints.changeMemberRole(user_id, role),
    successMessage: "Role updated",
  });
  // Called through runAsync so that the dialog gets a promise for the removal. The empty catch
  // there lets a refused removal end like a finished one, where the rejection would otherwise
  // reach the dialog.
  const removeMember = useTeamWrite({
    send: ({ user_id }: WorkspaceMember) => endpoints.removeMember(user_id),
    successMessage: (_, { email }) => `${email} was removed from the workspace`,
  });

  return (
    <Table aria-label="Members" resizableColumns={false}>
      <TableHeader>
        <TableRow>
          <TableHead>Member</TableHead>
          <TableHead>Role</TableHead>
          <TableHead>
            <span className="sr-only">Actions</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableRows rows={members} rowKey={({ user_id }) => user_id}>
        {(member, rowProps) => {
          // Undefined means the change is allowed, so both controls compare with undefined. The
          // text doubles as the Remove button's tooltip: an admin looking at an owner reads "Only
          // an owner can change admins and owners."
          const blockedReason = memberChangeBlockReason(me, member);
          return (
            <TableRow {...rowProps}>
              <TableCell className="w-full max-w-0">
                <MemberIdentity member={member} isMe={member.email === me.email} />
              </TableCell>
              <TableCell>
                <RoleSelect
                  aria-label={`Role for ${member.email}`}
                  value={member.role}
                  roles={assignableRoles(me.role)}
                  disabled={blockedReason !== undefined || changeRole.pending}
                  onChange={(role) => changeRole.run({ ...member, role })}
                />
              </TableCell>
              <TableCell>
                <ConfirmDialog
                  trigger={
                    <Button
                      size="sm"
                      variant="ghost"
                      disabled={blockedReason !== undefined}
                      title={blockedReason}
                    >
                      Remove
                    </Button>
                  }
                  title={`Remove ${member.email}?`}
                  description="They lose access to this workspace at once. The other owners and admins get a security notice, and the audit log keeps who was removed."
                  confirmLabel="Remove member"
                  onConfirm={() => removeMember.runAsync(member).catch(() => {})}
                />
              </TableCell>
            </TableRow>
          );
        }}
      </TableRows>
    </Table>
  );
}

function MemberIdentity({
  member: { display_name, email },
  isMe,
}: {
  member: WorkspaceMember;
  isMe: boolean;
}) {
  // || also skips an empty display name, which ?? would let through. The avatar letter comes from
  // spreading this string, which splits it by code point, so a leading emoji stays whole where
  // name[0] would give half of it.
  const name = display_name || email;
  return (
    <div className="flex items-center gap-3 py-1.5">
      <span
        aria-hidden="true"
        className="grid size-8 shrink-0 place-items-center rounded-pill bg-well-2 font-medium text-ink-2 text-label @max-md/table:hidden"
      >
        {[...name][0]?.toUpperCase()}
      </span>
      <div className="min-w-0">
        <div className="flex items-center gap-2">
          <span title={name} className="truncate font-medium text-ink">
            {name}
          </span>
          {isMe && <Badge>You</Badge>}
        </div>
        <div title={email} className="truncate text-ink-3 text-label">
          {email}
        </div>
      </div>
    </div>
  );
}
