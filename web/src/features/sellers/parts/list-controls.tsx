/*
 * Controls shared by the seller lists: a compact text filter, a count and a pager.
 */
import type { ComponentProps } from "react";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Pager } from "#ui/table/pager.tsx";
import { SELLERS_PAGE_SIZE, type SellerList } from "./use-seller-list.ts";

interface ControlProps<Value> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
}

/**
 * `attributes` is spread last, so a caller can replace the default placeholder. The accessible
 * name stays tied to `label` unless `aria-label` is passed.
 */
export const FilterInput = ({
  label,
  onChange,
  className,
  ...attributes
}: ControlProps<string> & Omit<ComponentProps<"input">, "onChange">) => (
  <Input
    aria-label={label}
    placeholder={label}
    autoComplete="off"
    className={mergeClasses("h-8 w-27 rounded-pill", className)}
    onChange={(event) => onChange(event.target.value)}
    {...attributes}
  />
);

/**
 * Renders nothing until the first data arrives.
 */
export const SellerCount = ({ list }: { list: SellerList }) =>
  list.data && (
    <span role="status" className="whitespace-nowrap px-2 text-ink-3 text-label">
      {formatCount(list.total, "seller")}
      {list.fetching && " · updating"}
    </span>
  );

/**
 * The buttons follow the requested page, while the range describes the rows on screen, which may
 * still be the previous page. With 120 sellers, page index 2 shows 101–120 and has no next page,
 * since 150 isn't below 120.
 */
export const SellersPager = ({ list: { page, shownFilters, total, setPage } }: { list: SellerList }) => (
  <Pager iconOnly page={page} hasNext={(page + 1) * SELLERS_PAGE_SIZE < total} onPage={setPage}>
    {shownFilters.page * SELLERS_PAGE_SIZE + 1}–{Math.min((shownFilters.page + 1) * SELLERS_PAGE_SIZE, total)}{" "}
    of {formatInteger(total)}
  </Pager>
);
