/*
 * Shows workspace owners and admins the member list, the invite form and the invitations, and
 * shows other roles a notice instead. The signed-in user's role decides both whether the queries
 * run and which branch is drawn. The role table sits below either branch, once the member list has
 * loaded or isn't needed.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { InvitationList, InviteForm } from "./invitations.tsx";
import { assignableRoles } from "./members.ts";
import { MembersTable } from "./members-table.tsx";
import { RoleCapabilityTable } from "./role-capability-table.tsx";

export function MembersPanel() {
  const { me } = useAuth();
  const canManage = isOwnerOrAdmin(me?.role);
  const members = useQuery({ queryKey: qk.members, queryFn: endpoints.members, enabled: canManage });
  const invitations = useQuery({
    queryKey: qk.invitations,
    queryFn: endpoints.invitations,
    enabled: canManage,
  });

  // Data is checked before the error, so a failed refetch keeps the loaded table on screen and
  // only a failed first load shows the error. Without canManage here, the disabled query would
  // leave other roles on the skeleton for good.
  if (canManage && !members.data) {
    if (!members.error) return <TableSkeleton rows={3} />;
    return <ErrorState dataName="the members" error={members.error} onRetry={members.refetch} />;
  }
  return (
    <div className="grid gap-5 text-copy">
      {canManage && me && members.data ? (
        <>
          <MembersTable members={members.data} me={me} />
          <InviteForm roles={assignableRoles(me.role)} />
          <QueryContent query={invitations} dataName="the invitations" loading={null}>
            {(data) => <InvitationList invitations={data} />}
          </QueryContent>
        </>
      ) : (
        <p className="text-ink-2">Only owners and admins can manage members.</p>
      )}
      <RoleCapabilityTable currentRole={me?.role} />
    </div>
  );
}
