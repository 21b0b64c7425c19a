/*
 * Shows the stored orders with search, date and window filters, and lets the user request a review
 * for one order. The list hook holds the filters and loads the rows, the shared paged list chooses
 * between table, loading, error and empty state, and each row decides whether its order can be
 * requested and explains why not. Sends go through the page's actions, and their results are
 * looked up again by order id.
 */
import { Send } from "lucide-react";
import { useId } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ReviewOrder, ReviewOrderQuery } from "#core/api/records/reviews.ts";
import { formatCount, formatDate } from "#shared/format.ts";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ANY_DATE } from "#ui/filter/date-range.ts";
import { useAge } from "#ui/hooks/use-age.ts";
import { Toolbar, ToolbarGroup } from "#ui/page/toolbar.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { Table, TableCell, TableHead, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { ActionResultNote, ProductValues, RequestStateBadge } from "../page/review-parts.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { CONNECT_ACCOUNT_HINT, REVIEW_WINDOW } from "../page/vocabulary.ts";
import {
  OrderCells,
  OrderDateFilter,
  OrderListHeader,
  PagedList,
  SECOND_LINE_CLASS,
  SearchGroup,
  SendButton,
} from "./list-parts.tsx";
import { ReviewWindowBar } from "./review-window-bar.tsx";
import { useReviewList } from "./use-review-list.ts";

/**
 * Turns the channel codes of an order into the labels shown. For another code or none, the lookup
 * gives nothing and the empty span is hidden, so it leaves no gap before the badges.
 */
const CHANNEL_LABELS = new Map([
  ["AFN", "FBA"],
  ["MFN", "FBM"],
]);

export function ReviewOrdersTab(tabProps: ReviewTabProps) {
  // Takes the starting filters, the query part for this tab's own filter, the cache key and the
  // loader. With the switch off, `eligible_only` is undefined and not false, so the query doesn't
  // ask for a filter at all.
  const list = useReviewList(
    { q: "", ...ANY_DATE, inWindow: false },
    ({ inWindow }): ReviewOrderQuery => ({ eligible_only: inWindow || undefined }),
    qk.reviewOrders,
    endpoints.reviewOrders,
  );
  // The controls show these current values, so that they react at once while the list may still
  // show the previous result.
  const { values, set } = list.filters;
  // The empty message is chosen from the filters that the result belongs to. Reading the current
  // values instead could blame a filter that has not been applied yet. A search of spaces only
  // counts as no search.
  const { q, from, to, inWindow } = list.shownFilters;
  const syncAge = useAge(list.data?.as_of);

  // The table has six columns: the shared header gives order, products and action, and this tab
  // adds status, window and request between them. The row below must render its cells in the same
  // order.
  return (
    <div className="grid gap-3">
      <Toolbar label="Order filters">
        <SearchGroup
          label="Search orders by order id, SKU or ASIN"
          value={values.q}
          onChange={(q) => set({ q })}
        />
        <ToolbarGroup label="Dates and window">
          <OrderDateFilter value={values} onChange={set} />
          <Label className="gap-2 px-2 text-control">
            <Switch checked={values.inWindow} onCheckedChange={(inWindow) => set({ inWindow })} />
            Inside the window only
          </Label>
        </ToolbarGroup>
      </Toolbar>
      <PagedList
        list={list}
        dataName="your orders"
        label="Stored order list"
        emptyContent={
          q.trim() || from || to || inWindow ? (
            <EmptyState title="No orders match">
              Only orders of the last {REVIEW_WINDOW.stored} days are stored. Try another search or dates.
            </EmptyState>
          ) : (
            <EmptyState title="No stored orders yet">
              Orders come from your Amazon seller account when Zanquill syncs. Connect the account under
              Integrations.
            </EmptyState>
          )
        }
        note={
          <p className="text-ink-3 text-label">
            Stored orders of the last {REVIEW_WINDOW.stored} days{syncAge && `, synced ${syncAge}`}: order id,
            dates, products and status only, no buyer data. The window is estimated from the order date;
            Amazon checks the delivery date when a request is sent.
          </p>
        }
      >
        <Table density="regular" aria-label="Stored orders" resizableColumns={false} stickyHeader>
          <OrderListHeader>
            <TableHead>Status</TableHead>
            <TableHead priority="low" data-folded="">
              Window
            </TableHead>
            <TableHead>Review request</TableHead>
          </OrderListHeader>
          <TableRows rows={list.data?.items ?? []} rowKey={({ amazon_order_id }) => amazon_order_id}>
            {(order, rowProps) => <ReviewOrderRow order={order} rowProps={rowProps} {...tabProps} />}
          </TableRows>
        </Table>
      </PagedList>
    </div>
  );
}

interface ReviewOrderRowProps extends ReviewTabProps {
  order: ReviewOrder;
  /**
   * Comes from `TableRows` and has to be spread on the row's own element.
   */
  rowProps: RowElementProps;
}

function ReviewOrderRow({
  order,
  rowProps,
  overview: { can_manage, connected },
  actions,
}: ReviewOrderRowProps) {
  // This `window` is the order's review window and hides the browser's global of that name within
  // the row.
  const { amazon_order_id: id, window } = order;
  // Each row needs its own id, because its button points to the explanation in the same row.
  const reasonId = useId();
  // A missing connection comes first, as it stops every order whatever its own state. With a
  // connection, an order that can be requested gives `false`, and one that can't gives the reason
  // stored with it. Without a reason text, neither the explanation nor the reference to it is
  // rendered.
  const disabledReason = connected ? !order.can_request && order.cannot_request_reason : CONNECT_ACCOUNT_HINT;
  // Built once and handed to `OrderCells`, which places it both under the order and in the
  // products column.
  const products = (
    <>
      <ProductValues values={[...order.skus, ...order.asins]} />
      <span className={SECOND_LINE_CLASS}>{formatCount(order.units, "unit")}</span>
    </>
  );
  // The window bar appears twice, in its own low-priority column and folded under the request
  // state for narrow tables. The connection hint is the same in all rows, so it is left to screen
  // readers, while a reason that belongs to one order is shown under its button. Users who can't
  // manage reviews get an empty action cell, which keeps the columns aligned.
  return (
    <TableRow {...rowProps}>
      <OrderCells
        id={id}
        detail={`${formatDate(order.purchase_date)} · ${formatCount(window.age_days, "day")} ago`}
        products={products}
      />
      <TableCell>
        {order.status || "Status not stored"}
        <span className="flex gap-2 text-label">
          <span className="text-ink-3 empty:hidden">
            {CHANNEL_LABELS.get(order.fulfillment_channel ?? "")}
          </span>
          {order.refunded && <StatusText tone="fail">Refunded</StatusText>}
          {order.promoted && <StatusText tone="warn">Promotion</StatusText>}
        </span>
      </TableCell>
      <TableCell priority="low">
        <ReviewWindowBar window={window} />
      </TableCell>
      <TableCell>
        <RequestStateBadge state={order.request_state} />
        <ActionResultNote result={actions.lastResult.get(id)} />
        <div data-fold="low" className="text-label">
          <ReviewWindowBar window={window} />
        </div>
      </TableCell>
      <TableCell sticky="end" className="text-right">
        {can_manage && (
          <>
            <SendButton
              write={actions.requestReview}
              targetId={id}
              icon={Send}
              disabled={!order.can_request || !connected}
              aria-describedby={disabledReason ? reasonId : undefined}
            >
              Request review
            </SendButton>
            {disabledReason && (
              <span
                id={reasonId}
                className={
                  connected ? `${SECOND_LINE_CLASS} mt-1 ml-auto max-w-[28ch] whitespace-normal` : "sr-only"
                }
              >
                {disabledReason}
              </span>
            )}
          </>
        )}
      </TableCell>
    </TableRow>
  );
}
