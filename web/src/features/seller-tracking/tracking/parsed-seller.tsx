/*
 * Turns the state of the tracking form into feedback below the seller field. A status line shows
 * the progress, error or recognized seller, and below it comes either a warning that links to the
 * seller already tracked or a link to research the seller without tracking. Both parts read the
 * same form object and change nothing but whether the dialog is open.
 */
import { sellerLink, trackedSellerLink } from "#frame/navigation/page-links.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";
import type { TrackSellerForm } from "./use-track-seller.ts";

/**
 * An input kind that isn't listed here is shown as "Link".
 */
const TRACK_INPUT_KIND_LABELS = new Map([
  ["seller_id", "Seller ID"],
  ["storefront_url", "Storefront link"],
  ["profile_url", "Seller profile link"],
  ["offer_url", "Offer link (smid)"],
]);

/**
 * Shows which seller the service recognized in the text. Reserves the space, so that a late response doesn't move the
 * buttons below.
 */
export function ParsedSeller({ id, form }: { id: string; form: TrackSellerForm }) {
  const { duplicate, parseState } = form;
  // Closes the dialog without clearing it, so the typed text is still there when the user returns
  // from the linked page.
  const close = () => form.setOpen(false);
  // Falls back to the seller ID when there is no name, which is why the ID in parentheses is only
  // added when it differs from this.
  const name = duplicate && sellerDisplayName(duplicate);
  return (
    <div className="grid min-h-19 content-start gap-1.5 text-ink-3 text-label">
      <p id={id} aria-live="polite">
        <ParsingStatus {...form} />
      </p>
      {duplicate ? (
        <Callout variant="caution" className="block px-3 py-1.5 text-ink-2 text-label">
          You already track{" "}
          <TextLink href={trackedSellerLink(duplicate.id)} onClick={close}>
            {name}
          </TextLink>
          {name !== duplicate.seller_id && ` (${duplicate.seller_id})`}. Open it to change what you're told
          about instead of adding it again.
        </Callout>
      ) : (
        parseState?.result && (
          <p className="text-ink-2">
            One-off look:{" "}
            <TextLink href={sellerLink(parseState.result.seller_id)} onClick={close}>
              Open seller research
            </TextLink>{" "}
            for their storefront, brands and categories now, without tracking them.
          </p>
        )
      )}
    </div>
  );
}

/**
 * The order of the checks matters. A result can be kept while the same text is parsed again, so
 * the running request is checked first; the links in the parent stay visible meanwhile.
 */
function ParsingStatus({ isParsing, parseState, duplicate }: TrackSellerForm) {
  if (isParsing) {
    return (
      <span className="flex items-center gap-1.5">
        <Spinner />
        Checking…
      </span>
    );
  }
  // Comes before the check for a missing result, because a failed parse has no result either and
  // would otherwise show the general hint.
  if (parseState?.error) return <span className="text-negative">{parseState.error}</span>;
  if (!parseState?.result)
    return "Supported: seller IDs, links containing seller= (seller profile) or me= (storefront).";
  // The marketplace name can be empty, in which case its ID is shown.
  const { input_kind, seller_id, marketplace, marketplace_id } = parseState.result;
  return duplicate ? (
    <span className="text-warning">Seller {seller_id} is already tracked.</span>
  ) : (
    <span className="text-positive">
      {TRACK_INPUT_KIND_LABELS.get(input_kind) ?? "Link"}: seller {seller_id} on{" "}
      {marketplace || marketplace_id}.
    </span>
  );
}
