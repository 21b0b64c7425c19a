/*
 * Defines the columns of the table of Keepa seller profiles. Each column turns a row into a cell
 * without any state, and a value that Keepa lacks becomes an explained unknown instead of a blank.
 * Most figures come from createFigureColumn; where one needs a priority or a header class, its
 * result is spread first and the extra property is added after it, so that the addition wins.
 */
import { Fragment } from "react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { brandLink, sellerLink } from "#frame/navigation/page-links.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { countOrUnknown, fbaText } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { createFigureColumn, SecondLine } from "../parts/cells.tsx";
import { SellerInitialsAvatar } from "../parts/seller-initials-avatar.tsx";
import { getSellerName } from "./profile-row.ts";

/**
 * An id should stay unique and stable, as it identifies the column apart from its header text.
 */
export const PROFILE_COLUMNS: DataTableColumn<KeepaSellerProfile>[] = [
  {
    id: "seller",
    header: "Seller",
    sticky: "start",
    // The ID is on the second line even if the name is missing. Such a row shows the ID twice,
    // since getSellerName falls back to it.
    cell: (row) => (
      <div className="flex items-center gap-2.5">
        <SellerInitialsAvatar name={row.name} id={row.seller_id} />
        <div>
          <NameLink
            href={sellerLink(row.seller_id)}
            className="block w-fit max-w-name truncate @max-md/table:max-w-30"
          >
            {getSellerName(row)}
          </NameLink>
          <SecondLine>
            {row.seller_id}{" "}
            {row.tracked && (
              // Hidden while the details are open, because the button at the end of the row then says "Tracked".
              <Badge variant="keepa" className="in-data-beside-details:hidden">
                Tracked
              </Badge>
            )}
          </SecondLine>
        </div>
      </div>
    ),
  },
  {
    id: "country",
    header: "Country",
    priority: "medium",
    // The check uses || and not ??, so an empty country counts as unknown too.
    cell: ({ country }) => country || <PlainUnknownValue why="Keepa has no business address" />,
  },
  { ...createFigureColumn("Rating", (row) => countOrUnknown(row.rating_pct, "%")), priority: "high" },
  createFigureColumn("Ratings", (row) => countOrUnknown(row.rating_count)),
  { ...createFigureColumn("Last 30 days", (row) => countOrUnknown(row.ratings_30d)), priority: "medium" },
  { id: "fba", header: "FBA", cell: ({ has_fba }) => <UnknownOr>{fbaText(has_fba)}</UnknownOr> },
  createFigureColumn("Storefront ASINs", (row) => countOrUnknown(row.storefront_asins)),
  {
    id: "brands",
    header: "Top brands",
    priority: "medium",
    truncate: true,
    className: "w-full min-w-36 max-w-0 in-data-snug:w-1/8 in-data-snug:min-w-18",
    // Gives the full list as plain text, because the cell itself is truncated. For example, the
    // brands "Acme" and "Bolt" become "Acme, Bolt".
    title: ({ top_brands }) => top_brands?.join(", "),
    // Each brand is its own link, and the comma goes before every brand but the first. The brand
    // is the React key, so a seller's list must not repeat one.
    cell: ({ top_brands }) =>
      top_brands?.length ? (
        top_brands.map((brand, index) => (
          <Fragment key={brand}>
            {index > 0 && ", "}
            <NameLink href={brandLink(brand)} className="font-normal text-ink-2">
              {brand}
            </NameLink>
          </Fragment>
        ))
      ) : (
        <PlainUnknownValue why="Keepa lists no brands" />
      ),
  },
  {
    ...createFigureColumn("Buy Box %", (row) => countOrUnknown(row.buybox_new_rate, "%")),
    headerClassName: "min-w-16",
  },
  ACTIONS_COLUMN,
];
