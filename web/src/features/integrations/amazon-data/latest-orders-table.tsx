/*
 * Loads the orders for the given limit and renders one of four views: an error with a retry, a
 * skeleton, an empty message or the table. The query result drives the choice, and the early
 * returns must stay in their order, because the table code relies on `data` being a non-empty
 * array.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { formatCurrency, formatDateTime, humanizeLabel } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";

/**
 * The two variants take the same string child, so the table passes a plain label and leaves the
 * choice of text or badge to `byLayout`.
 */
const OrderStatus = byLayout(
  ({ children }: { children: string }) => <span>{children}</span>,
  ({ children }: { children: string }) => <Badge>{children}</Badge>,
);

export function LatestOrdersTable({ limit }: { limit: number }) {
  // `limit` is in both the key and the request, so tables with different limits have separate
  // cache entries.
  const { data, error, refetch } = useQuery({
    queryKey: qk.orders(limit),
    queryFn: () => endpoints.orders(limit),
  });
  // `data` is checked before `error`. If a refetch fails after a successful load, the query keeps
  // its old data, so the rows stay on screen. The error view is for a failure with nothing to
  // show.
  if (!data)
    return error ? (
      <ErrorState dataName="your orders" error={error} onRetry={refetch} />
    ) : (
      <TableSkeleton rows={4} />
    );
  // An empty array is truthy, so it passes the check above and needs its own branch.
  if (data.length === 0)
    return (
      <p>
        No orders yet. Once your Amazon account is connected, choose{" "}
        <b className="font-medium text-ink">Sync everything</b> above.
      </p>
    );

  // Missing values get a text per column instead of a blank cell. An item shows its ASIN, then its
  // seller SKU, then "Unknown item"; an order with no items leaves the cell empty.
  return (
    <Table>
      <TableCaption>
        Latest {data.length} orders. Zanquill doesn't request or store buyer names, addresses or contact
        details.
      </TableCaption>
      <TableHeader>
        <TableRow>
          <TableHead>Order</TableHead>
          <TableHead>Purchased</TableHead>
          <TableHead>Status</TableHead>
          <TableHead>Channel</TableHead>
          <TableHead>Items</TableHead>
          <TableHead numeric>Total</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {data.map((order) => (
          <TableRow key={order.amazon_order_id}>
            <TableCell>{order.amazon_order_id}</TableCell>
            <TableCell className="whitespace-normal!">
              {formatDateTime(order.purchase_date) ?? "Unknown"}
            </TableCell>
            <TableCell>
              <OrderStatus>{humanizeLabel(order.status)}</OrderStatus>
            </TableCell>
            <TableCell>{order.fulfillment_channel ?? <MutedText>Unknown</MutedText>}</TableCell>
            <TableCell>
              {order.items.map(({ order_item_id, quantity, asin, seller_sku }) => (
                <div key={order_item_id}>
                  {quantity}× {asin ?? seller_sku ?? "Unknown item"}
                </div>
              ))}
            </TableCell>
            <TableCell numeric>
              {formatCurrency(order.order_total, order.currency) ?? "Not reported"}
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  );
}
