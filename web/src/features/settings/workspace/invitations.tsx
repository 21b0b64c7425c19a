/*
 * Sends invitations to a workspace by email and lists those that haven't been accepted. The form
 * and the list each set up their own write through `useTeamWrite`. The form keeps its text until
 * an invitation has been sent, so a failed attempt can be repeated without typing it again. The
 * list keeps no copy of the invitations: it shows what its prop contains and works out each one's
 * state while rendering.
 */
import { UserPlus } from "lucide-react";
import { type FormEvent, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { WorkspaceRole } from "#core/api/records/account.ts";
import type { WorkspaceInvitation } from "#core/api/records/settings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Table, TableBody, TableCell, TableRow } from "#ui/table/table.tsx";
import { ROLE_LABELS } from "../roles.ts";
import { INVITATION_STATE_LABELS, invitationState } from "./members.ts";
import { RoleSelect } from "./role-select.tsx";
import { useTeamWrite } from "./use-team-write.ts";

/** The browser validates the email address and shows its own messages. */
export function InviteForm({ roles }: { roles: WorkspaceRole[] }) {
  const [email, setEmail] = useState("");
  // The starting value isn't taken from `roles`, so the list that a caller passes should include
  // "analyst".
  const [role, setRole] = useState<WorkspaceRole>("analyst");
  // `onSuccess` gets the values that were sent as its second argument. The address was trimmed
  // before sending, so the field's text is trimmed for the comparison too; otherwise a stray space
  // would keep the sent address in the field.
  const invite = useTeamWrite({
    send: endpoints.invite,
    // Uses the address in the service's answer, because the field may hold another one by then.
    successMessage: (invitation) => `Invitation sent to ${invitation.email}`,
    // Keep the text if the user has started typing the next address.
    onSuccess: (_, sentInvitation) =>
      setEmail((currentEmail) => (currentEmail.trim() === sentInvitation.email ? "" : currentEmail)),
  });
  // Without an address there's no draft to keep, so a changed role alone doesn't count as one. The
  // callback puts a recovered draft's address and role back into the form.
  useDraftGuard("your invitation", email.trim() ? { email, role } : undefined, (draft) => {
    setEmail(draft.email);
    setRole(draft.role);
  });
  const isReady = email.trim() !== "" && !invite.pending;

  function submit(event: FormEvent) {
    event.preventDefault();
    // Repeats the button's condition, so a submit event that arrives during a request doesn't send
    // a second invitation. `preventDefault` comes before the check because the browser would
    // otherwise reload the page even if nothing is sent.
    if (isReady) invite.run({ email: email.trim(), role });
  }

  return (
    <form onSubmit={submit} className="grid gap-2">
      <div className="flex flex-wrap items-end gap-2">
        <FormField label="Invite by email" htmlFor="invite-email" className="flex-1 basis-48">
          <Input
            id="invite-email"
            type="email"
            required
            autoComplete="off"
            placeholder="colleague@example.com"
            value={email}
            onChange={({ target }) => setEmail(target.value)}
          />
        </FormField>
        <RoleSelect aria-label="Role for the invitation" value={role} roles={roles} onChange={setRole} />
        <Button
          type="submit"
          variant="primary"
          className="h-field"
          loading={invite.pending}
          disabled={!isReady}
        >
          <UserPlus aria-hidden="true" />
          Invite
        </Button>
      </div>
      <p className="text-ink-3 text-label">
        The invitee joins the next time they use Zanquill with this email address (verified), even if they
        already have an account. Invitations expire after 14 days; up to 20 a day. Admins invite analysts and
        viewers; only an owner invites admins and owners.
      </p>
    </form>
  );
}

/**
 * The first variant belongs to the sleek layout and separates the role from the state with a dot.
 * The other one uses a badge, whose margin does the same job.
 */
const RoleLabel = byLayout(
  ({ children }: { children: string }) => <span>{children} · </span>,
  ({ children }: { children: string }) => (
    <Badge variant="outline" className="mr-2">
      {children}
    </Badge>
  ),
);

/** Lists the people who haven't joined yet. */
export function InvitationList({ invitations }: { invitations: WorkspaceInvitation[] }) {
  // All rows share this one write, so while an invitation is being revoked, the buttons of all
  // rows are disabled.
  const revoke = useTeamWrite({ send: endpoints.revokeInvitation, successMessage: "Invitation revoked" });
  // Rerender when an invitation expires.
  useTimeBasedValue(() => invitations.map((invitation) => invitationState(invitation)).join());
  // Expired invitations stay in the list, where they can still be removed. Only accepted ones are
  // left out.
  const openInvitations = invitations.filter((invitation) => invitationState(invitation) !== "accepted");
  // Has to come after the hooks above, which must run on every render, even if there's nothing to
  // show.
  if (openInvitations.length === 0) return null;
  return (
    <div className="grid gap-1">
      <h3 className="font-medium text-ink">Invitations</h3>
      <Table aria-label="Invitations">
        <TableBody>
          {openInvitations.map((invitation) => {
            const { id, email, role, expires_at } = invitation;
            // Decides the row's text and button. A pending invitation shows when it expires, if it
            // has a date, and an expired one offers "Remove" instead of "Revoke". Both buttons
            // make the same call with the invitation's ID.
            const state = invitationState(invitation);
            return (
              <TableRow key={id}>
                <TableCell className="w-full max-w-0">
                  <div title={email} className="truncate pt-1.5 text-ink">
                    {email}
                  </div>
                  <div className="whitespace-normal pt-0.5 pb-1.5 text-ink-3 text-label">
                    <RoleLabel>{ROLE_LABELS[role]}</RoleLabel>
                    {INVITATION_STATE_LABELS[state]}
                    {state === "pending" && expires_at && (
                      <>
                        {" "}
                        · expires <Age timestamp={expires_at} />
                      </>
                    )}
                  </div>
                </TableCell>
                <TableCell>
                  <Button size="sm" variant="ghost" disabled={revoke.pending} onClick={() => revoke.run(id)}>
                    {state === "expired" ? "Remove" : "Revoke"}
                  </Button>
                </TableCell>
              </TableRow>
            );
          })}
        </TableBody>
      </Table>
    </div>
  );
}
