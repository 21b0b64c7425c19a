import { Send } from "lucide-react";
import { useId } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ReviewOrder, ReviewOrderQuery } from "#core/api/records/reviews.ts";
import { countOf, formatDate } from "#shared/format.ts";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ANY_DATE } from "#ui/filter/date-range.ts";
import { useAge } from "#ui/hooks/use-age.ts";
import { Toolbar, ToolbarGroup } from "#ui/page/toolbar.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import type { RowMarks } from "#ui/table/rows-in-view.tsx";
import { Table, TableCell, TableHead, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { ActionResultNote, ProductValues, RequestStateBadge } from "../page/review-parts.tsx";
import type { ReviewTabProps } from "../page/use-review-actions.ts";
import { CONNECT_FIRST, REVIEW_WINDOW } from "../page/vocabulary.ts";
import {
  OrderCells,
  OrderedFilter,
  OrderListHeader,
  PagedList,
  SearchGroup,
  SendButton,
  SUBLINE,
} from "./list-parts.tsx";
import { ReviewWindowBar } from "./review-window-bar.tsx";
import { useReviewList } from "./use-review-list.ts";

const CHANNELS = new Map([
  ["AFN", "FBA"],
  ["MFN", "FBM"],
]);

export function ReviewOrdersTab(tab: ReviewTabProps) {
  const list = useReviewList(
    { q: "", ...ANY_DATE, inWindow: false },
    ({ inWindow }): ReviewOrderQuery => ({ eligible_only: inWindow || undefined }),
    qk.reviewOrders,
    endpoints.reviewOrders,
  );
  const { values, set } = list.filters;
  const { q, from, to, inWindow } = list.shown;
  const synced = useAge(list.answer?.as_of);

  return (
    <div className="grid gap-3">
      <Toolbar label="Order filters">
        <SearchGroup
          label="Search orders by order id, SKU or ASIN"
          value={values.q}
          onChange={(q) => set({ q })}
        />
        <ToolbarGroup label="Dates and window">
          <OrderedFilter value={values} onChange={set} />
          <Label className="gap-2 px-2 text-control">
            <Switch checked={values.inWindow} onCheckedChange={(inWindow) => set({ inWindow })} />
            Inside the window only
          </Label>
        </ToolbarGroup>
      </Toolbar>
      <PagedList
        list={list}
        thing="your orders"
        label="Stored order list"
        empty={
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
            Stored orders of the last {REVIEW_WINDOW.stored} days{synced && `, synced ${synced}`}: order id,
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
          <TableRows rows={list.answer?.items ?? []} rowKey={({ amazon_order_id }) => amazon_order_id}>
            {(order, marks) => <ReviewOrderRow order={order} marks={marks} {...tab} />}
          </TableRows>
        </Table>
      </PagedList>
    </div>
  );
}

interface ReviewOrderRowProps extends ReviewTabProps {
  order: ReviewOrder;
  marks: RowMarks;
}

function ReviewOrderRow({ order, marks, overview: { can_manage, connected }, actions }: ReviewOrderRowProps) {
  const { amazon_order_id: id, window } = order;
  const reasonId = useId();
  const reason = connected ? !order.can_request && order.cannot_request_reason : CONNECT_FIRST;
  const products = (
    <>
      <ProductValues values={[...order.skus, ...order.asins]} />
      <span className={SUBLINE}>{countOf(order.units, "unit")}</span>
    </>
  );
  return (
    <TableRow {...marks}>
      <OrderCells
        id={id}
        detail={`${formatDate(order.purchase_date)} · ${countOf(window.age_days, "day")} ago`}
        products={products}
      />
      <TableCell>
        {order.status || "Status not stored"}
        <span className="flex gap-2 text-label">
          <span className="text-ink-3 empty:hidden">{CHANNELS.get(order.fulfillment_channel ?? "")}</span>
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
              target={id}
              icon={Send}
              disabled={!order.can_request || !connected}
              aria-describedby={reason ? reasonId : undefined}
            >
              Request review
            </SendButton>
            {reason && (
              <span
                id={reasonId}
                className={connected ? `${SUBLINE} mt-1 ml-auto max-w-[28ch] whitespace-normal` : "sr-only"}
              >
                {reason}
              </span>
            )}
          </>
        )}
      </TableCell>
    </TableRow>
  );
}
