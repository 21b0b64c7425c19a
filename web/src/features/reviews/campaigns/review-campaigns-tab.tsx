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
import { campaignColumns } from "./campaign-columns.tsx";
import { ReviewCampaignEditor } from "./review-campaign-editor.tsx";

export function ReviewCampaignsTab(tab: ReviewTabProps) {
  const { can_manage: canManage, connected } = tab.overview;
  const campaigns = useReviewCampaigns();
  const [editing, setEditing] = useState<{ campaign: ReviewCampaign | null } | null>(null);
  const [deleting, setDeleting] = useState<ReviewCampaign | null>(null);
  const edit = (campaign: ReviewCampaign | null) => setEditing({ campaign });

  const newButton = canManage && connected && (
    <Button type="button" variant="primary" size="sm" onClick={() => edit(null)}>
      <Plus aria-hidden="true" />
      New campaign
    </Button>
  );
  const limit = canManage
    ? !connected && "You can create and turn on campaigns once your Amazon seller account is connected."
    : "You can see campaigns. Admins and owners create, turn on and pause them.";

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
        note={limit}
        rows={campaigns.data ?? []}
        rowKey={({ id }) => id}
        rowLabel={({ name }) => name}
        columns={campaignColumns(tab)}
        naturalOrder
        pagination="all"
        loading={campaigns.isLoading}
        thing="your campaigns"
        error={campaigns.data ? null : campaigns.error}
        onRetry={campaigns.refetch}
        onRowOpen={canManage ? edit : undefined}
        rowActions={(campaign) => ({
          buttons: [
            {
              label: "Edit",
              name: `Edit ${campaign.name}`,
              icon: Pencil,
              variant: "ghost",
              onSelect: () => edit(campaign),
            },
            {
              label: "Delete",
              name: `Delete ${campaign.name}`,
              icon: Trash2,
              iconOnly: true,
              takesMenuKey: true,
              onSelect: () => setDeleting(campaign),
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
      {editing && (
        <ReviewCampaignEditor
          campaign={editing.campaign}
          onClose={() => setEditing((now) => (now === editing ? null : now))}
          {...tab}
        />
      )}
      {deleting && (
        <ConfirmDialog
          onClose={() => setDeleting(null)}
          title={`Delete ${deleting.name}?`}
          description="Its permission to send is withdrawn at once and its scheduled orders are left unsent. Requests already sent stay in the history."
          cancelLabel="Keep it"
          confirmLabel={
            <>
              <Trash2 aria-hidden="true" />
              Delete campaign
            </>
          }
          onConfirm={() => tab.actions.remove.runAsync(deleting.id)}
        />
      )}
    </Section>
  );
}
