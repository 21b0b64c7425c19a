/*
 * Renders the table of tracked sellers without any state of its own. Sort, selection and the
 * inspected seller come in as props, and changes go back through callbacks. While a seller is
 * inspected, the table drops some columns to make room. Each row offers the shared menu entries
 * twice, in its context menu and behind the button at its end. The sortable headers use the sort
 * keys of the filter toolbar, so both can control the same value.
 */
import { PanelRight } from "lucide-react";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { RelativeTime, TimeDependentText } from "#ui/display/relative-time.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel, PanelBody } from "#ui/page/panel.tsx";
import { RowActions } from "#ui/table/row-actions.tsx";
import { SortButton, Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { nextCheckText } from "../parts/check-state.ts";
import {
  PausedStatus,
  SellerNameCell,
  SellerTags,
  StorefrontSize,
  TrackingStatusBadge,
  WatchedByChips,
} from "../parts/seller-parts.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { DEFAULT_SORT, type SellerSort } from "./seller-filters.tsx";
import { type SellerActions, SellerMenuEntries, SellerRowMenu } from "./seller-menus.tsx";

/**
 * Exactly the props that remain in `sortProps` after `SellerRows` takes out its own, so they can
 * be spread onto each sortable header.
 */
interface SortProps {
  sort: SellerSort;
  onSort: (sort: SellerSort) => void;
}

interface SellerRowsProps extends SortProps {
  sellers: readonly TrackedSeller[];
  fetchedAt: number;
  selection: ReadonlySet<string>;
  /**
   * Receives the complete new selection, not the difference from the old one.
   */
  onSelect: (ids: ReadonlySet<string>) => void;
  /**
   * Must be the very object from `sellers`, because the rows compare by reference. With a copy
   * that has the same id, the columns would shrink but no row would be marked.
   */
  inspectedSeller: TrackedSeller | undefined;
  /**
   * An id opens that seller's details, and null closes them.
   */
  onInspect: (id: string | null) => void;
  /**
   * Called for each drawn row, but only while the "Watching" column exists.
   */
  isInAlert: (seller: TrackedSeller) => boolean;
  actions: SellerActions;
}

/** In a narrow table, hides the widest column, and the one that has nearly the same value in every row. */
const WIDE_TABLE_ONLY = "@max-5xl/table:hidden";

/**
 * Once the table is narrower than 68rem and lies inside an element with `data-snug`, the times may
 * wrap, with a minimum width that keeps them readable.
 */
const TIME_STYLE =
  "text-ink-2 leading-tight @max-[68rem]/table:in-data-snug:min-w-20 @max-[68rem]/table:in-data-snug:whitespace-normal";

/**
 * One element serves both the rating and the review cells. The rating is tested with `typeof`, so
 * a real rating of 0 shows as "0%" and not as unknown.
 */
const NO_RATING = <PlainUnknownValue why="Keepa hasn't reported this seller's ratings yet" />;

export function SellerRows({
  sellers,
  fetchedAt,
  selection,
  onSelect,
  inspectedSeller,
  onInspect,
  isInAlert,
  actions,
  ...sortProps
}: SellerRowsProps) {
  // Counts rows instead of using `selection.size`, because the selection may hold ids that aren't
  // in `sellers`. With rows a, b, c and the selection a, b, x, the size is 3 but the count is 2,
  // so the header checkbox shows a partial selection.
  const selectedCount = sellers.filter(({ id }) => selection.has(id)).length;
  // Decides what the header checkbox does. If all rows are selected, a click clears the selection.
  // Otherwise it selects the whole of `sellers`, not just the rows drawn under `maxRows`. Either
  // way the new set replaces the old one.
  const isAllSelected = selectedCount === sellers.length;
  // The table has its full width only while no seller is inspected. Otherwise the tags, "Watching"
  // and "Next check" columns are left out.
  const isWide = !inspectedSeller;
  // Beside the inspector, the reviews column gets the same priority as "Last check". The header
  // and the cells both read this value, so they stay in step.
  const reviewsPriority = isWide ? undefined : "medium";
  // A column of empty cells would waste space, so at least one seller needs a tag. A missing list
  // and an empty one both count as no tags.
  const showTags = isWide && sellers.some(({ tags }) => tags?.length);
  // Header and body cells are written separately. A conditional column needs the same condition,
  // priority and class in both places and the same position, or the cells end up under the wrong
  // headings.
  return (
    <Panel as="div" className="overflow-clip">
      <PanelBody flush>
        <Table aria-label="Tracked sellers" stickyHeader>
          <TableHeader>
            <TableRow>
              <TableHead resizable={false} className="w-9">
                <Checkbox
                  aria-label="Select all sellers"
                  checked={isAllSelected || (selectedCount > 0 && "indeterminate")}
                  onCheckedChange={() => onSelect(new Set(isAllSelected ? [] : sellers.map(({ id }) => id)))}
                />
              </TableHead>
              <TableHead sticky>Seller</TableHead>
              {showTags && <TableHead priority="medium">Tags</TableHead>}
              {isWide && (
                <TableHead className={WIDE_TABLE_ONLY} priority="medium">
                  Watching
                </TableHead>
              )}
              <TrackedSellerSortHeader label="Rating" sortKey="rating_pct" {...sortProps} />
              <TrackedSellerSortHeader
                label="Reviews"
                sortKey="rating_count"
                title="Lifetime seller ratings"
                priority={reviewsPriority}
                {...sortProps}
              />
              <TableHead>Storefront</TableHead>
              <TableHead numeric priority="high">
                Products
              </TableHead>
              <TableHead numeric priority="high">
                New 7d
              </TableHead>
              <TableHead numeric>Removed 7d</TableHead>
              <TableHead priority="medium">Last check</TableHead>
              {isWide && (
                <TableHead className={WIDE_TABLE_ONLY} priority="medium">
                  Next check
                </TableHead>
              )}
              <TableHead resizable={false} sticky="end">
                <span className="sr-only">Details</span>
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableRows
            rows={sellers}
            rowKey={({ id }) => id}
            maxRows={50}
            selection="multi"
            selected={selection}
            onSelectionChange={onSelect}
            onRowOpen={({ id }) => onInspect(id)}
          >
            {(seller, rowProps, toggle) => {
              const name = sellerDisplayName(seller);
              // Marks the row and turns its details button into a toggle: a second click closes
              // the details. Opening the row itself always passes the id, so it never closes them.
              const isInspected = seller === inspectedSeller;
              // Mixes a plain entry with a React element. The element sits in an array, so it
              // needs a key. "Show details" is added here because the shared entries don't include
              // it.
              const menu = [
                { label: "Show details", icon: PanelRight, onSelect: () => onInspect(seller.id) },
                <SellerMenuEntries key="shared" seller={seller} actions={actions} />,
              ];
              // The context menu wraps the whole row and has the seller's name as its heading.
              // `aria-current` becomes undefined instead of false, so that rows that aren't
              // inspected don't carry the attribute.
              return (
                <RowActions actions={{ heading: name, menu }}>
                  <TableRow {...rowProps} aria-current={isInspected || undefined} className="cursor-pointer">
                    <TableCell>
                      <Checkbox
                        data-by-key=""
                        aria-label={`Select ${name}`}
                        checked={selection.has(seller.id)}
                        onClick={toggle}
                      />
                    </TableCell>
                    <TableCell sticky>
                      <SellerNameCell seller={seller}>
                        {seller.status === "paused" && <PausedStatus />}
                      </SellerNameCell>
                    </TableCell>
                    {showTags && (
                      <TableCell priority="medium">
                        <span className="flex flex-wrap gap-1">
                          <SellerTags seller={seller} />
                        </span>
                      </TableCell>
                    )}
                    {isWide && (
                      <TableCell className={WIDE_TABLE_ONLY} priority="medium">
                        <WatchedByChips seller={seller} offerWatch={isInAlert(seller)} />
                      </TableCell>
                    )}
                    <TableCell numeric>
                      {typeof seller.rating_pct === "number" ? `${seller.rating_pct}%` : NO_RATING}
                    </TableCell>
                    <TableCell numeric priority={reviewsPriority}>
                      {formatInteger(seller.rating_count) ?? NO_RATING}
                    </TableCell>
                    <TableCell>
                      <TrackingStatusBadge seller={seller} />
                    </TableCell>
                    <TableCell numeric priority="high">
                      <StorefrontSize seller={seller} />
                    </TableCell>
                    <TableCell numeric priority="high">
                      {formatInteger(seller.sf_new_7d)}
                    </TableCell>
                    <TableCell numeric>{formatInteger(seller.sf_removed_7d)}</TableCell>
                    <TableCell priority="medium" className={TIME_STYLE}>
                      <RelativeTime timestamp={seller.sf_last_check_at} fallback="Never" />
                    </TableCell>
                    {isWide && (
                      <TableCell priority="medium" className={`${TIME_STYLE} ${WIDE_TABLE_ONLY}`}>
                        <TimeDependentText getText={() => nextCheckText(seller, fetchedAt)} />
                      </TableCell>
                    )}
                    <TableCell sticky="end">
                      <span data-by-key="" className="flex justify-end">
                        <Button
                          variant="ghost"
                          size="icon-sm"
                          aria-label={`Show details for ${name}`}
                          aria-expanded={isInspected}
                          onClick={() => onInspect(isInspected ? null : seller.id)}
                        >
                          <PanelRight aria-hidden="true" />
                        </Button>
                        <SellerRowMenu seller={seller} actions={actions} />
                      </span>
                    </TableCell>
                  </TableRow>
                </RowActions>
              );
            }}
          </TableRows>
        </Table>
      </PanelBody>
    </Panel>
  );
}

/**
 * A column header that sorts in one direction only. The first click selects its key, and a click
 * on the active header returns to the default: from "added" to "rating_pct" and back to "added".
 * The labels promise "highest first", so `sortKey` should be one that sorts that way; "name" would
 * make the announcement wrong.
 */
function TrackedSellerSortHeader({
  label,
  sortKey,
  title,
  priority,
  sort,
  onSort,
}: SortProps & { label: string; sortKey: SellerSort; title?: string; priority?: "medium" }) {
  // At most one header is active, as all compare their key with the same `sort`. None is active
  // when the toolbar selects a sort without a column header here, such as "name".
  const isActive = sort === sortKey;
  return (
    <TableHead numeric priority={priority}>
      <SortButton
        title={title}
        aria-label={
          isActive ? `${label}, sorted highest first` : `Sort by ${label.toLowerCase()}, highest first`
        }
        sort={isActive ? "desc" : null}
        onSort={() => onSort(isActive ? DEFAULT_SORT : sortKey)}
      >
        {label}
      </SortButton>
    </TableHead>
  );
}
