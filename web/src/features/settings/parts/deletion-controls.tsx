/*
 * Offers the deletion of the workspace and of the user's account, each behind a typed
 * confirmation. Both deletions go through `useWrite`, and on success they show a toast and discard
 * unsaved work before moving on: the first switches to the next workspace, the second signs out.
 * Before an account is deleted, a fresh preview is compared with the one the user saw, so that
 * nobody confirms something else than what is deleted.
 */
import { useQuery } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { DeletionPreview } from "#core/api/records/account.ts";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { DELETION_TOAST } from "#core/page/toasts.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { discardUnsavedWork } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { isSame } from "#ui/form/values.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { accountDeletionSummary, workspaceDeletionIncompleteText } from "./deletion.ts";

/** A failed deletion may have deleted some of the data. Refetch the user's record to find out how much. */
const DELETION_OPTIONS = { invalidates: [qk.me], errorMessage: "Something went wrong. Try again." };

/**
 * `heading` and `children` describe the action, and `control` is the button beside them.
 * `errorMessage` is announced as an alert above both.
 */
interface DangerSectionProps {
  title: string;
  errorMessage?: string;
  heading: string;
  control: ReactNode;
  children: ReactNode;
}

const DangerSection = ({ title, errorMessage, heading, control, children }: DangerSectionProps) => (
  <SettingsSection
    id="danger"
    tone="danger"
    title={title}
    description="This can't be undone. You'll be asked to type a confirmation."
    bodyClassName="grid gap-4 text-copy"
  >
    {errorMessage && (
      <p role="alert" className="border-rule border-b pb-4 text-negative">
        {errorMessage}
      </p>
    )}
    <div className="flex flex-wrap items-start gap-x-6 gap-y-3">
      <div className="grid min-w-0 flex-1 basis-80 gap-1 text-ink-2">
        <h3 className="font-medium text-ink">{heading}</h3>
        {children}
      </div>
      {control}
    </div>
  </SettingsSection>
);

export function DeleteWorkspaceSection() {
  const { me, setOrganization } = useAuth();
  const router = useAppRouter();
  // The name is both the text the user has to type and the argument of the request, so the button
  // stays disabled without one.
  const name = me?.organization_name ?? "";
  const isOwner = me?.role === "owner";
  const deletion = useWrite({
    ...DELETION_OPTIONS,
    send: () => endpoints.deleteOrganization(name),
    async onSuccess({ provisioned, next_organization_id, next_organization_name }) {
      // The user ends up either in a newly created workspace or in another one, which the toast
      // names if the response includes its name.
      const nextWorkspaceText = provisioned
        ? "A new private workspace is ready for you."
        : `You're now in ${next_organization_name ?? "another workspace"}.`;
      toast.success(`Deleted ${name}. ${nextWorkspaceText}`, DELETION_TOAST);
      // The unsaved work belongs to the deleted workspace, so it is dropped before the switch.
      discardUnsavedWork();
      // Awaited so that the start page isn't opened before the switch to the next workspace is
      // done.
      await setOrganization(next_organization_id);
      // Replaces the history entry, so that going back doesn't lead to the settings of the deleted
      // workspace.
      router.replace("/");
    },
  });

  // `onConfirm` swallows a failure, so the dialog sees a finished action either way. If the
  // deletion stopped partway and the refetched user record has `workspace_deletion`, its text
  // appears as the section's alert.
  return (
    <DangerSection
      title="Delete workspace"
      errorMessage={me?.workspace_deletion && workspaceDeletionIncompleteText(me.workspace_deletion)}
      heading="Delete organization"
      control={
        <ConfirmDialog
          trigger={
            <Button variant="danger" disabled={!isOwner || !name}>
              Delete organization
            </Button>
          }
          title="Delete this organization?"
          description="Everything in this workspace will be permanently deleted for all members."
          confirmText={name}
          confirmLabel="Delete organization"
          onConfirm={() => deletion.runAsync().catch(() => {})}
        />
      }
    >
      <p>
        Permanently deletes <strong className="font-semibold text-ink">{name || "this organization"}</strong>{" "}
        and all its leads, suppliers, documents, settlements and settings for every member. This can't be
        undone. The other members are told by email; you stay signed in and continue in another workspace.
        {!isOwner && " Only an owner can do this."}
      </p>
    </DangerSection>
  );
}

/**
 * The error if the data to delete no longer matches what the dialog shows. For example, another owner may have left a
 * workspace, which would then be deleted with the user's account.
 */
const PREVIEW_CHANGED_ERROR = new Error(
  "What will be deleted with your account has changed. Check it before you confirm.",
);

/** Returns what will be deleted with the account, and a function that deletes both. */
function useAccountDeletion() {
  const { me, signOut } = useAuth();
  // The key begins with `qk.me`, so invalidating the user's record covers the preview too.
  const preview = useQuery({
    queryKey: [...qk.me, "deletion-preview"],
    queryFn: endpoints.deletionPreview,
    enabled: me !== null,
  });
  const deletion = useWrite({
    ...DELETION_OPTIONS,
    // `shownPreview` is what the user had on screen when confirming. If it is undefined because
    // the preview never loaded, the fresh one differs from it, so the user gets to read it before
    // anything is deleted.
    async send(shownPreview?: DeletionPreview) {
      // Without `throwOnError`, a failed refetch would resolve with the old data. That would equal
      // the shown preview, and the deletion would go ahead unchecked.
      const { data } = await preview.refetch({ throwOnError: true });
      // Thrown before `deleteMe` is called, so nothing has been deleted at this point.
      if (!isSame(data, shownPreview)) throw PREVIEW_CHANGED_ERROR;
      return endpoints.deleteMe();
    },
    // Has to come after the spread, whose fixed message it replaces. The error is recognized by
    // identity here and in `deleteAccount`, so it must be thrown as this very object, not as a
    // copy or wrapped in another error.
    errorMessage: (error) =>
      error === PREVIEW_CHANGED_ERROR
        ? PREVIEW_CHANGED_ERROR.message
        : getServiceMessage(error, DELETION_OPTIONS.errorMessage),
    onSuccess() {
      toast.success("Your account was deleted", DELETION_TOAST);
      discardUnsavedWork();
      return signOut();
    },
  });

  /** Only throws an error if the preview has changed. The dialog then stays open and shows the new one. */
  async function deleteAccount(): Promise<void> {
    try {
      // Passes the preview of the render in which the user confirmed, which `send` needs for its
      // comparison.
      await deletion.runAsync(preview.data);
    } catch (error) {
      // Other errors end here. Their text comes from `errorMessage` above.
      if (error === PREVIEW_CHANGED_ERROR) throw error;
    }
  }
  return { preview, deleteAccount };
}

export function DeleteAccountSection() {
  const { preview, deleteAccount } = useAccountDeletion();
  // Feeds both the list on the page and the dialog's description, so the two agree. If it is
  // empty, the dialog falls back to a general warning.
  const summary = accountDeletionSummary(preview.data);
  // The dialog is mounted only while this is true, so a typed confirmation doesn't survive closing
  // it.
  const [isDialogOpen, setDialogOpen] = useState(false);

  // `isLoadingError` is true only if there is no preview at all. After a failed refetch the
  // earlier summary stays, without a notice.
  return (
    <DangerSection
      title="Delete account"
      heading="Delete my account"
      control={
        <Button
          variant="danger"
          onClick={() => {
            setDialogOpen(true);
            // The dialog opens at once with the preview at hand, and this updates it in the
            // background. The promise can be ignored, because `refetch` doesn't reject unless told
            // to.
            void preview.refetch();
          }}
        >
          Delete my account
        </Button>
      }
    >
      {isDialogOpen && (
        <ConfirmDialog
          // Clears the typed confirmation if something else would be deleted now.
          key={summary.join()}
          onClose={() => setDialogOpen(false)}
          title="Delete your account?"
          description={`You'll be signed out. ${summary.join(" ") || "Your account, and every organization you're the only owner of, will be permanently deleted."}`}
          confirmText="DELETE"
          confirmLabel="Delete my account"
          onConfirm={deleteAccount}
        />
      )}
      <p>
        Deletes your profile, memberships and sign-in, and permanently deletes any organization where you're
        the only owner, including its data and connected integrations. To keep an organization, make someone
        else an owner first.
      </p>
      {preview.isLoadingError && (
        <PartialDataNotice className="mt-1" onRetry={preview.refetch}>
          Couldn't load which workspaces would be deleted.
        </PartialDataNotice>
      )}
      {summary.length > 0 && (
        <ul aria-label="What happens to your workspaces" className="mt-1 grid list-disc gap-1 pl-5">
          {summary.map((line, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two workspaces can have the same name
            <li key={i}>{line}</li>
          ))}
        </ul>
      )}
    </DangerSection>
  );
}
