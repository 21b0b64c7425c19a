/*
 * Shows the details of the selected listing: a header with the main figures, its issues, a list of
 * facts, and the panels for changing the price and deleting it. Two layouts arrange the same
 * building blocks differently, and byLayout chooses between them in the exported ListingDetail.
 * Both take their common rows from getFacts and add their own. Once a listing has a removal time,
 * neither layout offers the price or delete panel. onClose goes to the delete panel as onDeleted,
 * so an accepted deletion closes the details.
 */
import type { ReactNode } from "react";
import type { Listing } from "#core/api/records/listings.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { HeroMetric, Metric } from "#ui/display/figure.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { getSkuSubmissionsUrl } from "../../listing-links.ts";
import { conditionLabel } from "../../offer-terms.ts";
import { BadgeRow, Code, ListingStatusBadge, NotReported } from "../../parts/badges.tsx";
import { type Fact, ListingFactsList } from "../../parts/facts.tsx";
import {
  formatLimits,
  formatOptionalMoney,
  formatPrep,
  humanizeCodes,
  moneyText,
} from "../../parts/format.ts";
import { AmazonIssueList } from "../../parts/issue-list.tsx";
import { ListingRoleNotice, Note } from "../../parts/notices.tsx";
import { DetailSection } from "../rows-with-detail.tsx";
import { ChangePricePanel } from "./change-price-panel.tsx";
import { DeleteListingPanel } from "./delete-listing-panel.tsx";
import { ListingQuantityCell, listingFulfillment, SyncLine } from "./listings-table.tsx";

interface DetailProps {
  listing: Listing;
  onClose: () => void;
}

type SectionProps = { listing: Listing; children?: ReactNode };

/**
 * A missing quantity must come out as null or undefined here, because ListingHeader then falls
 * back to ListingQuantityCell, which explains why there is no number. In the second layout a
 * quantity of 0 becomes "0", which isn't nullish, so it is shown as a real quantity.
 */
const formatQuantity = byLayout<(listing: Listing) => string | null | undefined>(
  ({ quantity }) => formatInteger(quantity),
  ({ quantity }) => quantity?.toString(),
);

/**
 * The children are the title lines above the badges, and the image is optional because only one
 * layout passes it. The price is compared with null rather than tested for truthiness, so a price
 * of 0 would still be formatted as money instead of being shown as not reported. The issue count
 * turns to the "caution" tone from one issue on.
 */
const ListingHeader = ({ listing, image, children }: SectionProps & { image?: ReactNode }) => (
  <>
    <div className="flex gap-3">
      {image}
      <div className="grid min-w-0 gap-1">
        {children}
        <BadgeRow>
          <ListingStatusBadge listing={listing} />
          <SyncLine listing={listing} />
        </BadgeRow>
      </div>
    </div>
    <dl className="flex flex-wrap justify-between gap-x-4 gap-y-3">
      <HeroMetric
        label="Price"
        value={
          listing.price === null ? (
            <NotReported why="Amazon reported no price" />
          ) : (
            moneyText(listing.price, listing.currency)
          )
        }
        className="sm:pr-0"
      />
      <Metric label="Quantity" value={formatQuantity(listing) ?? <ListingQuantityCell listing={listing} />} />
      <Metric
        label="Issues"
        value={formatInteger(listing.issues.length)}
        tone={listing.issues.length > 0 ? "caution" : "neutral"}
      />
    </dl>
  </>
);

const TITLE_CLASS = "font-semibold text-ink text-section";

const IssuesSection = ({ listing }: SectionProps) => (
  <DetailSection title="Issues">
    <AmazonIssueList issues={listing.issues} empty="Amazon reported no issues at the last sync." />
  </DetailSection>
);

/**
 * A row may be false, which lets callers write a condition inline instead of building the array
 * step by step. The children follow the facts and the prep note, and the note appears only if the
 * listing has a prep category.
 */
const DetailsSection = ({ listing, rows, children }: SectionProps & { rows: (Fact | false)[] }) => (
  <DetailSection title="Details">
    <ListingFactsList rows={rows} />
    {listing.prep_category && (
      <Note>FBA prep is applied when you create the inbound shipment, not sent with the listing.</Note>
    )}
    {children}
  </DetailSection>
);

/** The rows that both layouts show. */
const getFacts = (listing: Listing) =>
  ({
    condition: ["Condition", listing.condition_type && conditionLabel(listing.condition_type)],
    limits: ["Min / max", formatLimits(listing)],
    map: ["MAP", formatOptionalMoney(listing.map_price, listing.currency)],
    handling: ["Handling time", listing.handling_time_days ? `${listing.handling_time_days} days` : null],
    type: ["Product type", listing.product_type],
    fnsku: ["FNSKU", listing.fnsku],
    statuses: ["Amazon statuses", listing.statuses.join(", ")],
    updated: ["Updated at Amazon", formatDateTime(listing.updated_at_amazon)],
    removed: listing.removed_at !== null && ["Removed", formatDateTime(listing.removed_at)],
  }) satisfies Record<string, Fact | false>;

/**
 * Puts the issues before the details. Without an item name the SKU becomes the title, since this
 * header has no separate SKU line. The price panel is rendered whatever the user's role is, and
 * the delete panel replaces its own form with a notice if the user can't submit.
 */
function SleekDetail({ listing, onClose }: DetailProps) {
  // Plain tuples keyed by name, so each layout can choose its own order. The Channel row isn't
  // among them because the layouts get it differently: this one uses listingFulfillment, which can
  // fall back on the channel, while the other shows the stored fulfillment alone.
  const facts = getFacts(listing);
  return (
    <>
      <ListingHeader listing={listing}>
        <h3 className={TITLE_CLASS}>{listing.item_name ?? listing.sku}</h3>
      </ListingHeader>
      <IssuesSection listing={listing} />
      <DetailsSection
        listing={listing}
        rows={[
          facts.condition,
          ["Channel", listingFulfillment(listing)],
          facts.limits,
          facts.map,
          facts.handling,
          facts.type,
          facts.fnsku,
          facts.statuses,
          ["FBA prep", formatPrep(listing.prep_category, [])],
          ["Prep types", humanizeCodes(listing.prep_types)],
          ["Created at Amazon", formatDateTime(listing.created_at_amazon)],
          facts.updated,
          facts.removed,
        ]}
      >
        <Link href={getSkuSubmissionsUrl(listing.sku)} className={`${TEXT_LINK} w-fit`}>
          Submissions for this SKU
        </Link>
      </DetailsSection>
      {!listing.removed_at && (
        <>
          <ChangePricePanel listing={listing} />
          <DeleteListingPanel listing={listing} onDeleted={onClose} />
        </>
      )}
    </>
  );
}

/**
 * Puts the details before the issues and always shows the SKU and ASIN under the title, so a
 * missing name gets a placeholder text instead of the SKU. The handling time is left out for "FBA"
 * only; a listing without a stored fulfillment keeps that row. Prep category and prep types share
 * one row here.
 */
function AuraDetail({ listing, onClose }: DetailProps) {
  // The two permissions are checked separately: canDraft decides between the price panel and the
  // notice, and canSubmit decides whether the delete panel is there at all. A user with canDraft
  // but not canSubmit therefore gets the price panel and no word about deletion.
  const { canDraft, canSubmit } = useListingPermissions();
  const facts = getFacts(listing);
  return (
    <>
      <ListingHeader listing={listing} image={<ProductThumbnail src={listing.image_url} size="lg" />}>
        <h3 className={TITLE_CLASS}>{listing.item_name ?? "Title not reported"}</h3>
        <Note>
          <Code>{listing.sku}</Code> · {listing.asin ?? "No ASIN"}
        </Note>
      </ListingHeader>
      <DetailsSection
        listing={listing}
        rows={[
          facts.condition,
          ["Fulfillment", listing.fulfillment],
          facts.limits,
          facts.map,
          listing.fulfillment !== "FBA" && facts.handling,
          facts.type,
          facts.fnsku,
          ["FBA prep", formatPrep(listing.prep_category, listing.prep_types)],
          facts.statuses,
          facts.updated,
          facts.removed,
        ]}
      />
      <IssuesSection listing={listing} />
      {!listing.removed_at && (
        <>
          {canDraft ? (
            <ChangePricePanel listing={listing} />
          ) : (
            <ListingRoleNotice>
              Viewers can read listings. Changing a price or deleting a listing needs an analyst or admin.
            </ListingRoleNotice>
          )}
          {canSubmit && <DeleteListingPanel listing={listing} onDeleted={onClose} />}
        </>
      )}
    </>
  );
}

/**
 * Callers pass the same props in either layout, so both components must keep accepting
 * DetailProps.
 */
export const ListingDetail = byLayout(SleekDetail, AuraDetail);
