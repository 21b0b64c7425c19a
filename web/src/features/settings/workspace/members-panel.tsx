import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#ui/roles.ts";
import { Answered } from "#ui/status/answered.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { InvitationList, InviteForm } from "./invitations.tsx";
import { assignableRoles } from "./members.ts";
import { MembersTable } from "./members-table.tsx";
import { RoleCapabilityTable } from "./role-capability-table.tsx";

export function MembersPanel() {
  const { me } = useAuth();
  const enabled = isOwnerOrAdmin(me?.role);
  const members = useQuery({ queryKey: qk.members, queryFn: endpoints.members, enabled });
  const invitations = useQuery({ queryKey: qk.invitations, queryFn: endpoints.invitations, enabled });

  if (enabled && !members.data) {
    if (!members.error) return <TableSkeleton rows={3} />;
    return <ErrorState thing="the members" error={members.error} onRetry={members.refetch} />;
  }
  return (
    <div className="grid gap-5 text-copy">
      {enabled && me && members.data ? (
        <>
          <MembersTable members={members.data} me={me} />
          <InviteForm roles={assignableRoles(me.role)} />
          <Answered query={invitations} thing="the invitations" loading={null}>
            {(answer) => <InvitationList invitations={answer} />}
          </Answered>
        </>
      ) : (
        <p className="text-ink-2">Only owners and admins can manage members.</p>
      )}
      <RoleCapabilityTable currentRole={me?.role} />
    </div>
  );
}
