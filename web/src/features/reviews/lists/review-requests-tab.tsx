/*
 * Shows review requests as a paged table, narrowed by search text, campaign, order dates and
 * state. The toolbar writes to the filters held by the hook in use-review-list, which turns them
 * into a query and returns the matching page with counts per state. A row derives its campaign
 * text, last event and follow-up action from the request, and sends that action through the
 * `actions` object shared by the page's tabs. The outcome stored there comes back into the row
 * through its request id.
 */
import { RefreshCw, RotateCcw } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type {
  ReviewRequest,
  ReviewRequestList,
  ReviewRequestQuery,
  ReviewRequestState,
} from "#core/api/records/reviews.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatDate, formatDateTime, formatInteger, joinWithDots } from "#shared/format.ts";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { ANY_DATE } from "#ui/filter/date-range.ts";
import { Toolbar, ToolbarButton, ToolbarGroup } from "#ui/page/toolbar.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { Table, TableCell, TableHead, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { useReviewCampaigns } from "../page/queries.ts";
import { ActionResultNote, ProductValues, RequestStateBadge } from "../page/review-parts.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { REQUEST_STATES } from "../page/vocabulary.ts";
import {
  OrderCells,
  OrderDateFilter,
  OrderListHeader,
  PagedList,
  SECOND_LINE_CLASS,
  SearchGroup,
  SendButton,
} from "./list-parts.tsx";
import { useReviewList } from "./use-review-list.ts";

/**
 * "all" exists just in the filter: the query mapping below turns it into undefined, so it doesn't
 * reach the API as a state.
 */
type StateFilter = ReviewRequestState | "all";

/**
 * The empty strings and "all" mean no restriction. Without the cast, `state` would be inferred as
 * a plain string, and the query mapping could no longer return it as a `ReviewRequestState`.
 */
const NO_FILTERS = { q: "", ...ANY_DATE, campaign: "", state: "all" as StateFilter };

export function ReviewRequestsTab(tabProps: ReviewTabProps) {
  // The request list doesn't wait for the campaigns. While they load, or if loading fails, the
  // select offers just "All campaigns".
  const campaigns = useReviewCampaigns().data ?? [];
  // Adds the two filters that belong to this tab; the hook adds search, dates and paging. State
  // "failed" with no campaign chosen, for example, gives `state: "failed"` and `campaign_id:
  // undefined`.
  const list = useReviewList(
    NO_FILTERS,
    ({ state, campaign }): ReviewRequestQuery => ({
      state: state === "all" ? undefined : state,
      campaign_id: campaign || undefined,
    }),
    qk.reviewRequests,
    endpoints.reviewRequests,
  );
  // The controls show `values`, while the hook queries with its debounced copy, so typed text
  // appears at once and the rows follow shortly after. A control passes `set` just the keys it
  // changes.
  const { values, set } = list.filters;

  return (
    <div className="grid gap-3">
      <Toolbar label="Request filters">
        <SearchGroup label="Search by order id, SKU or ASIN" value={values.q} onChange={(q) => set({ q })} />
        <ToolbarGroup label="Campaign and dates">
          <NativeSelect
            aria-label="Campaign"
            className="h-7 w-52"
            value={values.campaign}
            onChange={({ target }) => set({ campaign: target.value })}
          >
            <option value="">All campaigns</option>
            {campaigns.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </NativeSelect>
          <OrderDateFilter value={values} onChange={set} />
        </ToolbarGroup>
        <RequestStateFilter
          value={values.state}
          onChange={(state) => set({ state })}
          counts={list.data?.counts}
        />
      </Toolbar>
      <PagedList
        list={list}
        dataName="review requests"
        label="Review request list"
        emptyContent={
          list.shownFilters.state === "all" && list.shownFilters.q.trim() === "" ? (
            <EmptyState title="No review requests yet">
              Requests appear here when a campaign schedules an order or you request a review from the Orders
              tab.
            </EmptyState>
          ) : (
            <EmptyState title="Nothing matches">Try another state, campaign, search or dates.</EmptyState>
          )
        }
      >
        <Table density="regular" aria-label="Review requests" resizableColumns={false} stickyHeader>
          <OrderListHeader>
            <TableHead priority="medium" data-folded="">
              Campaign
            </TableHead>
            <TableHead>State</TableHead>
            <TableHead>Why / next step</TableHead>
          </OrderListHeader>
          <TableRows rows={list.data?.items ?? []} rowKey={({ id }) => id}>
            {(request, rowProps) => <ReviewRequestRow request={request} rowProps={rowProps} {...tabProps} />}
          </TableRows>
        </Table>
      </PagedList>
    </div>
  );
}

interface RequestStateFilterProps {
  value: StateFilter;
  onChange: (state: StateFilter) => void;
  /**
   * Undefined until a page of requests has loaded. The buttons then show no number, because a 0
   * would claim that there are no requests.
   */
  counts: ReviewRequestList["counts"] | undefined;
}

/**
 * Draws a button per entry of `REQUEST_STATES`, in the map's order, with "All" in front. Counts of
 * 3 sent and 2 failed give "All" 5, and 0 for the states without a count.
 */
function RequestStateFilter({ value, onChange, counts }: RequestStateFilterProps) {
  const states = [...REQUEST_STATES].map(([state, { label }]) => ({
    state,
    label,
    count: counts?.[state] ?? 0,
  }));
  // The total is the sum of the states listed above, so a state that is absent from
  // `REQUEST_STATES` would be left out of it as well. `as const` keeps "all" a literal, so that
  // the merged options still fit `StateFilter`.
  const allOption = {
    state: "all" as const,
    label: "All",
    count: sumBy(states, ({ count }) => count),
  };
  return (
    <ToolbarGroup label="Request state" className="basis-full">
      {[allOption, ...states].map(({ state, label, count }) => (
        <ToolbarButton
          key={state}
          active={state === value}
          aria-pressed={state === value}
          count={counts && formatInteger(count)}
          onClick={() => onChange(state)}
        >
          {label}
        </ToolbarButton>
      ))}
    </ToolbarGroup>
  );
}

/**
 * Picks the time that says most about the state: when it was sent, when it is due, or, for the
 * remaining states, when it was last checked. A failed request therefore reads "Checked". The time
 * can be missing, which the caller has to handle.
 */
function getLastEvent({ state, sent_at, due_at, last_checked_at }: ReviewRequest) {
  if (state === "sent") return { label: "Sent", time: sent_at };
  if (state === "scheduled") return { label: "Due", time: due_at };
  return { label: "Checked", time: last_checked_at };
}

/**
 * A label is built only when its time exists, so a request that was not checked yet doesn't show
 * "Checked" with nothing behind it. The error code is independent of the time and can appear
 * alone.
 */
function formatLastEvent(request: ReviewRequest): string {
  const { label, time } = getLastEvent(request);
  const code = request.amazon_error_code;
  return joinWithDots(time && `${label} ${formatDateTime(time)}`, code && `Amazon: ${code}`);
}

/**
 * A stored campaign name wins over the origin, so "Requested by hand" appears just for manual
 * requests whose name is null.
 */
function CampaignName({ request }: { request: ReviewRequest }) {
  if (request.campaign_name !== null) return request.campaign_name;
  return request.origin === "manual" ? "Requested by hand" : <MutedText>No campaign</MutedText>;
}

interface ReviewRequestRowProps extends ReviewTabProps {
  request: ReviewRequest;
  rowProps: RowElementProps;
}

/**
 * The last cell stays empty unless the user can manage reviews. Re-checking takes precedence over
 * retrying, so a request that allows both offers just "Re-check". This way its state is settled
 * before anything is sent again.
 */
function ReviewRequestRow({ request, rowProps, overview, actions }: ReviewRequestRowProps) {
  // This is the request's own id, not the Amazon order id. The retry and re-check writes get it as
  // their target and store their outcome under it, so the lookup in `lastResult` must use the same
  // one.
  const { id, purchase_date: orderDate } = request;
  // SKUs come first because `ProductValues` spells out two values: with two or more SKUs, the
  // ASINs are visible just in its tooltip.
  const products = <ProductValues values={[...request.skus, ...request.asins]} />;
  return (
    <TableRow {...rowProps}>
      <OrderCells
        id={request.amazon_order_id}
        detail={orderDate ? `Ordered ${formatDate(orderDate)}` : "Order date not stored"}
        products={products}
      >
        <div className="max-w-48 truncate">
          <CampaignName request={request} />
        </div>
      </OrderCells>
      <TableCell priority="medium" className="wrap-anywhere min-w-30 max-w-48 whitespace-normal">
        <CampaignName request={request} />
      </TableCell>
      <TableCell className="whitespace-normal">
        <RequestStateBadge state={request.state} />
      </TableCell>
      <TableCell className="min-w-40 max-w-[46ch] whitespace-normal">
        {request.reason}
        <span className={SECOND_LINE_CLASS}>{formatLastEvent(request)}</span>
        <ActionResultNote result={actions.lastResult.get(id)} />
      </TableCell>
      <TableCell sticky="end" className="text-right">
        {overview.can_manage &&
          (request.can_recheck ? (
            <SendButton
              write={actions.recheck}
              targetId={id}
              icon={RefreshCw}
              title="Asks Amazon whether it still offers the request. Nothing is sent."
            >
              Re-check
            </SendButton>
          ) : (
            request.retry_allowed && (
              <SendButton key="retry" write={actions.retry} targetId={id} icon={RotateCcw}>
                Try again
              </SendButton>
            )
          ))}
      </TableCell>
    </TableRow>
  );
}
