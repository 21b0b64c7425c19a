/*
 * Shows what a page displays when it has no content to show: errors, empty results, too little
 * data, loading and file drops. The errors are built once when the module loads, mostly through
 * `toApiError`, the app's own conversion, so the examples follow the same path as a failed
 * response. `Demo` then gives each of them to `ErrorState` with the same props, so differences in
 * the output come from the error alone.
 */
import type { ReactNode } from "react";
import { ApiError, toApiError } from "#core/api/api-error.ts";
import { Button } from "../controls/button.tsx";
import { FileDrop } from "../controls/file-drop.tsx";
import { FiguresSkeleton, HeaderSkeleton, LoadingBlock, TableSkeleton } from "../status/loading.tsx";
import { LoadingDots } from "../status/loading-dots.tsx";
import { EmptyState, ErrorState, NoMatches, NotEnoughData } from "../status/states.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Wraps the detail in an object, as in the body of a failed response. `retryAfter` is a string
 * because it stands for a header value, such as "20".
 */
const createError = (status: number, detail?: unknown, retryAfter?: string) =>
  toApiError(status, { detail }, retryAfter);

/**
 * The name is both the label of the example and its React key, so it must be unique. Some pairs
 * share a status and differ only in the detail: both 401 errors, and both 424 errors, where one
 * names a capability and the other a code. "No connection" is constructed directly with status 0,
 * because without a response there's no status to convert.
 */
const ERRORS: [string, unknown][] = [
  ["Server error", createError(500, { request_id: "req_7f2a91c0" })],
  ["No connection", new ApiError("network", 0, "Check your internet connection, then try again.")],
  ["Rejected", createError(409, "This shipment was already sent.")],
  ["No access", createError(403, "Only owners and admins can change repricing rules.")],
  ["Not connected", createError(424, { capability: "keepa", reason: "Price history comes from Keepa." })],
  [
    "Not set up",
    createError(424, { code: "price_writer_not_configured", reason: "Price changes aren't turned on yet." }),
  ],
  ["Too many requests", createError(429, undefined, "20")],
  ["Session ended", createError(401)],
  ["Second factor", createError(401, "Multi-factor authentication required")],
  ["Not found", createError(404)],
];

/**
 * `Specimen` puts its children in a wrapping flex row, where a block is only as wide as its
 * content. This stretches it to the full row.
 */
const Wide = ({ children }: { children: ReactNode }) => <div className="w-full">{children}</div>;

const Demo = () => (
  <>
    {ERRORS.map(([name, error]) => (
      <Specimen key={name} name={name}>
        <ErrorState
          className="w-full"
          error={error}
          onRetry={() => {}}
          dataName="your restock plan"
          recordType="restock plan"
          back={{ href: "/inventory", label: "All inventory" }}
        />
      </Specimen>
    ))}
    <Specimen name="Nothing yet">
      <EmptyState
        title="No leads yet"
        actions={
          <>
            <Button size="sm" variant="primary">
              Find products
            </Button>
            <Button size="sm">Import a list</Button>
          </>
        }
      >
        Leads are products you might buy. Save one from research, or import your supplier's price list.
      </EmptyState>
    </Specimen>
    <Specimen name="No matches">
      <Wide>
        <NoMatches onClear={() => {}} />
      </Wide>
    </Specimen>
    <Specimen name="Not enough data">
      <NotEnoughData className="w-full" missing={["buy_box_price", "fulfillment_fee"]}>
        A forecast needs at least 14 days of sales.
      </NotEnoughData>
    </Specimen>
    <Specimen name="Loading">
      <div className="grid w-full gap-6">
        <HeaderSkeleton />
        <FiguresSkeleton />
        <TableSkeleton rows={4} />
        <LoadingBlock className="h-24" />
        <LoadingDots label="Checking 40 products" />
      </div>
    </Specimen>
    <Specimen name="File drop">
      <div className="grid w-full gap-4 sm:grid-cols-2">
        <FileDrop accept=".csv,text/csv" hint="CSV, up to 10 MB" onFile={() => {}} />
        <FileDrop isCompact accept=".csv,text/csv" hint="CSV, up to 10 MB" onFile={() => {}} />
        <FileDrop
          disabled
          label="Drop your settlement report"
          hint="Only owners can upload"
          onFile={() => {}}
        />
      </div>
    </Specimen>
  </>
);

/**
 * At 60, this comes after "Menus and dialogs" at 30 and before "Page header" at 70.
 */
export default { title: "States", order: 60, Demo };
