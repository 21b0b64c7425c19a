/*
 * Defines the columns of the review campaign table, from the on/off switch to the row actions.
 * They come from a function because the switch needs the overview and the actions, and because the
 * last column exists only for users who can manage campaigns. Two components fill the richer
 * cells: one turns a campaign's flags and the account connection into a switch, the other stacks
 * name, status, rule and last run in one block.
 */
import type { ReviewCampaign } from "#core/api/records/reviews.ts";
import { formatInteger } from "#shared/format.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import type { DataTableColumn } from "#ui/table/model.ts";
import { RowButtons } from "#ui/table/row-actions.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { CONNECT_ACCOUNT_HINT } from "../page/vocabulary.ts";
import { campaignSummary } from "./campaign-form.ts";

/**
 * The class applies only above zero, so 3 failed requests stand out while 0 keeps the cell's
 * normal color. Without a class, as for scheduled requests, the number looks the same at any
 * value.
 */
const renderCount = (value: number, className?: string) => (
  <span className={value > 0 ? className : undefined}>{formatInteger(value)}</span>
);

export const createCampaignColumns = (tabProps: ReviewTabProps): DataTableColumn<ReviewCampaign>[] => [
  {
    id: "on",
    header: "On",
    width: 64,
    cell: (campaign) => <CampaignSwitch campaign={campaign} {...tabProps} />,
  },
  {
    id: "campaign",
    header: "Campaign",
    className: "whitespace-normal",
    sortable: true,
    // Lowercased so that case doesn't affect the order. In a plain string comparison, “Zebra”
    // would come before “apple”.
    sortValue: ({ name }) => name.toLowerCase(),
    cell: (campaign) => <CampaignDescription campaign={campaign} />,
  },
  {
    id: "sent",
    header: "Sent",
    width: 80,
    numeric: true,
    sortable: true,
    sortValue: ({ counts }) => counts.sent,
    cell: ({ counts }) => renderCount(counts.sent, "text-positive"),
  },
  {
    id: "scheduled",
    header: "Scheduled",
    width: 96,
    numeric: true,
    sortable: true,
    sortValue: ({ counts }) => counts.scheduled,
    cell: ({ counts }) => renderCount(counts.scheduled),
  },
  {
    id: "ineligible",
    header: "Ineligible",
    width: 96,
    numeric: true,
    priority: "medium",
    cell: ({ counts }) => renderCount(counts.ineligible),
  },
  {
    id: "doubtful",
    header: "Failed or unknown",
    width: 96,
    headerClassName: "whitespace-normal leading-tight",
    numeric: true,
    // Adds two counts in one cell: 2 failed and 1 unknown show as 3.
    cell: ({ counts }) => renderCount(counts.failed + counts.unknown, "text-negative"),
  },
  ...(tabProps.overview.can_manage ? [ACTIONS_COLUMN] : []),
];

const ACTIONS_COLUMN: DataTableColumn<ReviewCampaign> = {
  id: "actions",
  header: <span className="sr-only">Actions</span>,
  label: "Actions",
  width: 120,
  align: "end",
  actions: true,
  cell: () => <RowButtons />,
};

/** Shows the service's state, so it only changes after the list is refetched. */
function CampaignSwitch({
  campaign,
  overview,
  actions: { activate, pause },
}: ReviewTabProps & { campaign: ReviewCampaign }) {
  // Both flags must be set for a campaign to count as on. One that is active but not authorized
  // shows as off, so flipping its switch calls `activate`, and its description says “Not
  // authorized”.
  const isOn = campaign.active && campaign.authorized;
  // A missing connection only prevents turning a campaign on. One that is on can still be paused
  // while the account is disconnected.
  const needsConnection = !isOn && !overview.connected;
  return (
    <Switch
      size="sm"
      aria-label={`${campaign.name} on`}
      title={needsConnection ? (overview.connection_detail ?? CONNECT_ACCOUNT_HINT) : undefined}
      checked={isOn}
      disabled={!overview.can_manage || needsConnection || activate.pending || pause.pending}
      onCheckedChange={(on) => (on ? activate : pause).run(campaign.id)}
    />
  );
}

function CampaignDescription({ campaign }: { campaign: ReviewCampaign }) {
  const { name, active, authorized, last_run_note: note } = campaign;
  const { scope, rule } = campaignSummary(campaign);
  const lastRunAge = useAge(campaign.last_run_at);
  const pauseAge = useAge(campaign.paused_at);
  // Ignores `paused_at` while the campaign is active. The check comes after `useAge` because hooks
  // must run on every render.
  const shownPauseAge = !active && pauseAge;
  return (
    <div className="grid gap-0.5 py-1.5 text-label">
      <p className="flex flex-wrap items-baseline gap-x-2">
        <span className="wrap-anywhere font-medium text-copy text-ink">{name}</span>
        {active && !authorized && <StatusText tone="warn">Not authorized</StatusText>}
        {!active && <StatusText tone="unknown">Paused</StatusText>}
      </p>
      <p className="text-ink-2">
        {scope} · {rule}
      </p>
      <p className="text-ink-3">
        {lastRunAge ? `Last run ${lastRunAge}` : "Not run yet"}
        {shownPauseAge && ` · paused ${shownPauseAge}`}
      </p>
      {note && (
        <p role="status" className="text-warning">
          {note}
        </p>
      )}
    </div>
  );
}
