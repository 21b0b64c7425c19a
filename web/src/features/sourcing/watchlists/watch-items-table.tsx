/*
 * Shows the products of one watchlist as a table, with a menu and buttons for each row. The table
 * reads the alert rules once, groups them by product and passes the groups down, so that a row
 * finds its alerts without a query of its own. All rows share one removal write, which knows the
 * items that are still being removed. Prices and other facts come from `watchItemFacts`, and the
 * texts that depend on the time are computed again as it passes.
 */
import { BellPlus, X } from "lucide-react";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { WatchItem } from "#core/api/records/sourcing.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { useAlertRules } from "#features/alerts/use-alert-rules.ts";
import { isKeepaOrigin, researchLink } from "#frame/navigation/page-links.ts";
import { formatCurrency, formatDate } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { type RowActionSet, RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import { Table, TableCaption, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { TARGET_BUY_COST_LABEL, watchItemFacts } from "../item-facts.ts";
import { SaveToFolderButton, SaveToFolderSubmenu } from "../save-to-folder.tsx";
import {
  getNewAlertUrl,
  type PlaneWatchlist,
  type RulesByAsin,
  watchItemAlertStatus,
  watchItemSavedItem,
} from "./watch-items.ts";

/**
 * Used by the menu, the row and the product's title, so that all three open the same page.
 */
const getProductUrl = ({ asin, source }: WatchItem) => researchLink(asin, source);

/**
 * Keys are upper case, so a rule for "b0abc" is found under "B0ABC", and rules without an ASIN are
 * grouped under undefined. Until the rules have been read, the result is undefined rather than an
 * empty map, which keeps "not read" apart from "no rules".
 */
function useRulesByAsin(): RulesByAsin {
  const { data: rules } = useAlertRules();
  return rules && Map.groupBy(rules, ({ asin }) => asin?.toUpperCase());
}

export function WatchItemsTable({ list: { id, name, plane, items } }: { list: PlaneWatchlist }) {
  const navigate = useAppNavigate();
  const rules = useRulesByAsin();
  // Takes an item's id as input. The list's `id` and `plane` are the same for all rows, so one
  // write can serve the whole table.
  const removal = useWrite({
    send: (item: string) => endpoints.deleteWatchItem(id, item, plane),
    invalidates: affectedBy.watchlist,
    awaitsRefetch: true,
  });

  // Builds the menu and the buttons from the same action objects, so that their links and disabled
  // states stay in step. The icon buttons add a `name` with the ASIN, because they have no visible
  // text to tell one row's button from another's.
  function getRowActions(item: WatchItem): RowActionSet {
    const { asin } = item;
    const savedItem = watchItemSavedItem(item, plane);
    const alertAction = { label: "Create an alert", href: getNewAlertUrl(asin) };
    // Disabled only while this item's own removal is pending. That prevents a second request for
    // it, while other rows can still be removed.
    const removeAction = {
      label: `Remove from ${name}`,
      disabled: removal.pendingInputs.includes(item.id),
      onSelect: () => removal.run(item.id),
    };
    // Entries are plain objects, the "separator" string or ready-made elements. The elements need
    // a `key` because they are in an array.
    return {
      heading: asin,
      menu: [
        {
          label: isKeepaOrigin(item.source) ? "Open Keepa analysis" : "Open product",
          href: getProductUrl(item),
        },
        alertAction,
        <SaveToFolderSubmenu key="save" item={savedItem} />,
        "separator",
        { ...removeAction, destructive: true },
        <OpenOnAmazonMenuItem key="amazon" asin={asin} />,
      ],
      buttons: [
        <SaveToFolderButton key="save" item={savedItem} variant="ghost" size="xs" iconOnly />,
        {
          ...alertAction,
          name: `Create an alert for ${asin}`,
          title: "Create an alert for this product",
          icon: BellPlus,
          iconOnly: true,
        },
        { ...removeAction, name: `Remove ${asin} from ${name}`, icon: X, iconOnly: true },
      ],
    };
  }

  // The headings must keep the order of the cells in `WatchItemCells`, since nothing else links
  // the two: a column that is added, moved or dropped here needs the same change there.
  // `RowActions` wraps each row because `RowButtons`, in the last cell, gets no actions through
  // props.
  return (
    <Table>
      <TableCaption className="sr-only">Products in {name}</TableCaption>
      <TableHeader>
        <TableRow>
          <TableHead className="pl-panel">Product</TableHead>
          <TableHead numeric>Price</TableHead>
          <TableHead>Eligibility</TableHead>
          <TableHead numeric hint="The most you'd pay per unit for this product" className="min-w-20">
            {TARGET_BUY_COST_LABEL}
          </TableHead>
          <TableHead hint="Alert rules that watch this product">Alert</TableHead>
          <TableHead priority="low" data-folded="">
            Note
          </TableHead>
          <TableHead priority="low">Added</TableHead>
          <TableHead sticky="end" resizable={false}>
            <span className="sr-only">Actions</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableRows rows={items} rowKey={(item) => item.id} onRowOpen={(item) => navigate(getProductUrl(item))}>
        {(item, rowProps) => (
          <RowActions actions={getRowActions(item)}>
            <TableRow {...rowProps}>
              <WatchItemCells item={item} rules={rules} />
            </TableRow>
          </RowActions>
        )}
      </TableRows>
    </Table>
  );
}

/**
 * Returns bare cells, so it must be rendered inside a table row. The note appears twice, below the
 * title and in a low-priority column of its own, with `data-fold` and `data-folded` marking the
 * two places. Without a title, the ASIN serves as the link's text.
 */
function WatchItemCells({ item, rules }: { item: WatchItem; rules: RulesByAsin }) {
  const { asin, note } = item;
  const { title, image, price, isPriceKnown, change, eligibility } = watchItemFacts(item);
  // Needed as a value and not just as displayed text, because it also sets the cell's tooltip and
  // decides whether the line below the price is shown. The price change is only displayed, so
  // `TimeDependentText` is enough for it.
  const provenance = useTimeBasedValue(() => watchItemFacts(item).provenance);
  return (
    <>
      <TableCell className="w-full min-w-72 max-w-0 in-data-snug:min-w-40 @max-3xl/table:in-data-snug:w-[30%] pl-panel">
        <span className="flex items-center gap-2.5">
          <ProductThumbnail src={image} />
          <span className="min-w-0 text-ink-3 text-label">
            <Link
              href={getProductUrl(item)}
              title={title ?? undefined}
              data-by-key
              className="line-clamp-2 whitespace-normal font-medium text-copy text-ink hover:underline"
            >
              {title || asin}
            </Link>
            <span className="block">{asin}</span>
            {note && (
              <span data-fold="low">
                <span className="line-clamp-2 whitespace-normal text-ink-2">{note}</span>
              </span>
            )}
          </span>
        </span>
      </TableCell>
      <TableCell numeric title={provenance ?? "Nothing stored for this product yet"}>
        <span className={isPriceKnown ? "font-medium" : "text-ink-3"}>{price}</span>
        {change && (
          <span
            className={`block text-meta ${change.direction === "up" ? "text-negative" : "text-positive"}`}
          >
            <TimeDependentText getText={() => watchItemFacts(item).change?.text} />
          </span>
        )}
        {provenance && (
          <span className="ml-auto block text-ink-3 text-meta @max-5xl/table:max-w-44 @max-5xl/table:whitespace-normal">
            {provenance}
          </span>
        )}
      </TableCell>
      <TableCell className={eligibility === "Unknown" ? "text-ink-3" : undefined}>{eligibility}</TableCell>
      <TableCell numeric>{formatCurrency(item.target_buy_cost) ?? <MutedText>Not set</MutedText>}</TableCell>
      <TableCell>
        <WatchItemAlertCell asin={asin} rules={rules} />
      </TableCell>
      <TableCell priority="low" title={note ?? undefined} className="max-w-56 truncate text-ink-2">
        {note || <MutedText>No note</MutedText>}
      </TableCell>
      <TableCell priority="low" className="text-ink-2">
        {formatDate(item.created_at)}
      </TableCell>
      <TableCell sticky="end" className="py-0">
        <RowButtons />
      </TableCell>
    </>
  );
}

/**
 * Shows a product's alert status, and links to the step that fits it: creating an alert if there
 * is none, otherwise the alerts page.
 */
function WatchItemAlertCell({ asin, rules }: { asin: string; rules: RulesByAsin }) {
  const { text, tone } = watchItemAlertStatus(rules, asin);
  // Comes first, so that rules that couldn't be read aren't presented as a missing alert with an
  // offer to create one.
  if (tone === "unknown") return <UnknownValue why="Your alert rules couldn't be read" />;
  // The short visible text is hidden from screen readers, which get a full sentence with the ASIN
  // instead, because the same text can occur in many rows.
  if (tone === "none") {
    return (
      <Link href={getNewAlertUrl(asin)} className="relative text-ink-3 hover:underline">
        <span aria-hidden="true">{text}</span>
        <span className="sr-only">No alert: create one for {asin}</span>
      </Link>
    );
  }
  // Handles the remaining tones. Only "on" is highlighted; the others stay muted.
  return (
    <Link
      href="/alerts"
      className={`hover:underline ${tone === "on" ? "font-medium text-accent-text" : "text-ink-3"}`}
    >
      {text}
    </Link>
  );
}
