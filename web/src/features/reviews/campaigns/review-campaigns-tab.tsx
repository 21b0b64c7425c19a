/*
 * Lists the review campaigns and holds the state of the two overlays that open from the list, the
 * editor and the delete confirmation. Rows and buttons only set that state, and the overlays do
 * the writing through the actions passed in by the page. The user's rights and the account
 * connection decide whether a new campaign is offered and which note stands above the table.
 */
import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import type { ReviewCampaign } from "#core/api/records/reviews.ts";
import { Button } from "#ui/controls/button.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Section } from "#ui/page/section.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import { useReviewCampaigns } from "../page/queries.ts";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { createCampaignColumns } from "./campaign-columns.tsx";
import { ReviewCampaignEditor } from "./review-campaign-editor.tsx";

export function ReviewCampaignsTab(tabProps: ReviewTabProps) {
  const { can_manage: canManage, connected } = tabProps.overview;
  const campaigns = useReviewCampaigns();
  // Has three cases: null is closed, `{ campaign: null }` is a new campaign, and `{ campaign }`
  // with a record is an edit. The wrapper is needed because a bare null could not tell the first
  // two apart.
  const [editorState, setEditorState] = useState<{ campaign: ReviewCampaign | null } | null>(null);
  // Holds the whole record and not just the id, because the dialog's title shows the name.
  const [campaignToDelete, setCampaignToDelete] = useState<ReviewCampaign | null>(null);
  // Makes a new object for each opening, even for the same campaign. `onClose` below compares by
  // identity, so a late close from an earlier opening doesn't match and changes nothing.
  const openEditor = (campaign: ReviewCampaign | null) => setEditorState({ campaign });

  // Is `false` and renders nothing unless the user may manage campaigns and the account is
  // connected. The section header and the empty state share it, so both follow the same rule.
  const newButton = canManage && connected && (
    <Button type="button" variant="primary" size="sm" onClick={() => openEditor(null)}>
      <Plus aria-hidden="true" />
      New campaign
    </Button>
  );
  // A manager with a connected account gets `false`, which means no note. A manager without a
  // connection is told to connect, and other users are told who can make changes.
  const restrictionNote = canManage
    ? !connected && "You can create and turn on campaigns once your Amazon seller account is connected."
    : "You can see campaigns. Admins and owners create, turn on and pause them.";

  // The table gets the load error only while there is no data, so a failed refresh leaves the
  // loaded campaigns on screen instead of replacing them.
  return (
    <Section
      title="Campaigns"
      headingAs="h2"
      description="A campaign sends Amazon's standard review request for your shipped orders on its send day. Turning one on is your permission for its scheduled sends."
      actions={newButton}
    >
      <DataTable
        id="reviews.campaigns"
        caption="Campaigns"
        noun="campaign"
        note={restrictionNote}
        rows={campaigns.data ?? []}
        rowKey={({ id }) => id}
        rowLabel={({ name }) => name}
        columns={createCampaignColumns(tabProps)}
        naturalOrder
        pagination="all"
        loading={campaigns.isLoading}
        dataName="your campaigns"
        error={campaigns.data ? null : campaigns.error}
        onRetry={campaigns.refetch}
        onRowOpen={canManage ? openEditor : undefined}
        rowActions={(campaign) => ({
          buttons: [
            {
              label: "Edit",
              name: `Edit ${campaign.name}`,
              icon: Pencil,
              variant: "ghost",
              // Opens the same editor as a click on the row does for users who can manage
              // campaigns.
              onSelect: () => openEditor(campaign),
            },
            {
              label: "Delete",
              name: `Delete ${campaign.name}`,
              icon: Trash2,
              iconOnly: true,
              takesMenuKey: true,
              // Deletes nothing yet. It opens the confirmation, whose confirm button runs the
              // removal by id.
              onSelect: () => setCampaignToDelete(campaign),
            },
          ],
        })}
        empty={{
          firstRun: (
            <EmptyState title="No campaigns yet" actions={newButton}>
              A campaign covers all your SKUs or the ones you choose, waits a number of days after the order
              and then sends Amazon's review request once per order. You can also request reviews one order at
              a time from the Orders tab.
            </EmptyState>
          ),
        }}
      />
      {editorState && (
        <ReviewCampaignEditor
          campaign={editorState.campaign}
          // A save can end after the user has opened the editor for another campaign. Keep that one open.
          onClose={() => setEditorState((current) => (current === editorState ? null : current))}
          {...tabProps}
        />
      )}
      {campaignToDelete && (
        <ConfirmDialog
          onClose={() => setCampaignToDelete(null)}
          title={`Delete ${campaignToDelete.name}?`}
          description="Its permission to send is withdrawn at once and its scheduled orders are left unsent. Requests already sent stay in the history."
          cancelLabel="Keep it"
          confirmLabel={
            <>
              <Trash2 aria-hidden="true" />
              Delete campaign
            </>
          }
          onConfirm={() => tabProps.actions.remove.runAsync(campaignToDelete.id)}
        />
      )}
    </Section>
  );
}
