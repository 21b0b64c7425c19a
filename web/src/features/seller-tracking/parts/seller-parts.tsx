/*
 * Provides the small pieces that show one tracked seller: status, what is watched, tags, name,
 * storefront size, a button for an immediate check, and notices about alerts and availability.
 * They take the seller record as a prop and hold no state of their own. The button is the only
 * piece that writes, through the shared storefront check hook.
 */
import { ArrowRight, RefreshCw } from "lucide-react";
import type { ReactNode } from "react";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { ensureFullStop } from "#shared/format.ts";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { ExplainText, PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { sellerActivityLink } from "../links.ts";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { formatStorefrontSize } from "./seller-facts.ts";
import { useCheckStorefront } from "./use-tracking.ts";

export interface SellerProps {
  seller: TrackedSeller;
}

export const PausedStatus = () => <StatusText tone="unknown">Paused</StatusText>;

/**
 * The keys form the return type of getTrackingStatus, so returning a status without an entry here
 * fails to compile. The constant assertion keeps the tones as literal types.
 */
const TRACKING_STATUS_LABELS = {
  active: { tone: "pass", children: "Monitoring" },
  baseline: { tone: "neutral", children: "Baseline pending" },
  blocked: { tone: "warn", children: "Not checked" },
  error: { tone: "fail", children: "Error" },
} as const;

function getTrackingStatus({
  sf_status,
  sf_baseline_at,
}: TrackedSeller): keyof typeof TRACKING_STATUS_LABELS {
  // A block or an error wins over the baseline, so a seller with a stored baseline still shows
  // that its checks have a problem.
  if (sf_status === "blocked" || sf_status === "error") return sf_status;
  return sf_baseline_at ? "active" : "baseline";
}

export function TrackingStatusBadge({ seller }: SellerProps) {
  // Off is tested before paused, so a paused seller with storefront checks switched off shows
  // "Off". storefrontCheckStatus tests the two the other way round and calls the same seller
  // paused.
  if (!seller.storefront_enabled) return <MutedText>Off</MutedText>;
  if (seller.status === "paused") return <PausedStatus />;
  // Reached only with storefront checks on and a seller that isn't paused. The last error goes
  // along as the explanation whichever label is chosen, not just for "Error".
  const { tone, children } = TRACKING_STATUS_LABELS[getTrackingStatus(seller)];
  return (
    <StatusText tone={tone}>
      <ExplainText why={seller.sf_last_error}>{children}</ExplainText>
    </StatusText>
  );
}

/**
 * A caller that knows the state of the seller alert can pass offerWatch. The seller's own flag is
 * used only when the prop is undefined, so an explicit false hides the alert chip and can lead to
 * "Nothing watched".
 */
export const WatchedByChips = ({
  seller,
  offerWatch = seller.known_asin_enabled,
}: SellerProps & { offerWatch?: boolean }) => (
  <span className="inline-flex flex-wrap items-center gap-1">
    {seller.storefront_enabled && (
      <Badge variant="keepa" title="New and removed products, from Keepa's list of what the seller offers">
        Storefront changes
      </Badge>
    )}
    {offerWatch && (
      <Badge
        variant="amazon"
        title="In your seller activity alert (Alerts page): offers on the products it watches, through your Amazon account"
      >
        Seller alert
      </Badge>
    )}
    {!seller.storefront_enabled && !offerWatch && <MutedText>Nothing watched</MutedText>}
  </span>
);

/**
 * The tag is also the React key, so duplicates are dropped first: "a", "b", "a" gives two badges,
 * in order of first appearance. The title keeps a truncated tag readable.
 */
export const SellerTags = ({ seller }: SellerProps) =>
  [...new Set(seller.tags)].map((tag) => (
    <Badge key={tag} title={tag}>
      <span className="max-w-32 truncate">{tag}</span>
    </Badge>
  ));

const TrackedSellerNameLink = ({ seller }: SellerProps) => (
  <Link
    href={trackedSellerLink(seller.id)}
    title={sellerDisplayName(seller)}
    className="block w-fit max-w-name truncate font-medium text-ink hover:underline"
  >
    {sellerDisplayName(seller)}
  </Link>
);

export const SellerNameCell = ({ seller, children }: SellerProps & { children?: ReactNode }) => (
  <>
    <TrackedSellerNameLink seller={seller} />
    <span className="flex gap-2 text-ink-3 text-meta">
      <span className="font-mono">{seller.seller_id}</span> {children}
    </span>
  </>
);

/**
 * Off has to be ruled out here, because formatStorefrontSize returns null for that case too. A
 * null after this test means that there was no size to format, which gets its own explanation.
 */
export const StorefrontSize = ({ seller }: SellerProps) =>
  seller.storefront_enabled ? (
    (formatStorefrontSize(seller) ?? <PlainUnknownValue why="No complete list yet" />)
  ) : (
    <MutedText>Off</MutedText>
  );

/**
 * Works only for a user who can edit, on a seller with storefront checks on, and while no check
 * from this button is pending. The caller's props are spread first, so they can't replace the
 * loading, disabled or click behaviour.
 */
export function CheckStorefrontButton({
  seller,
  ...buttonProps
}: SellerProps & Pick<ButtonProps, "variant" | "size">) {
  const check = useCheckStorefront(seller.id);
  const canEdit = useCanEdit();
  return (
    <Button
      {...buttonProps}
      loading={check.pending}
      disabled={!canEdit || !seller.storefront_enabled || check.pending}
      onClick={() => check.run()}
    >
      <RefreshCw aria-hidden="true" />
      Check storefront now
    </Button>
  );
}

/** Shows whether the seller is in the seller activity alert, with a link to the alert. */
export const SellerAlertPrompt = ({ seller, inAlert }: SellerProps & { inAlert: boolean }) => (
  <div className="grid justify-items-start gap-2.5">
    <p className="text-copy text-ink-2">
      {inAlert
        ? "This seller is in your seller activity alert: you hear when they start, stop or reprice an offer on the products it watches."
        : "Hear when this seller starts, stops or reprices an offer on products you choose, through your Amazon account."}
    </p>
    <Button asChild size="sm">
      <Link
        href={sellerActivityLink(
          "edit",
          inAlert ? {} : { seller: seller.seller_id, name: seller.display_name || seller.keepa_name },
        )}
      >
        {inAlert ? "Edit the seller alert" : "Create a seller alert"}
        <ArrowRight aria-hidden="true" />
      </Link>
    </Button>
  </div>
);

/**
 * The children follow the reason in the same paragraph, so they should read as a further sentence
 * or an inline link.
 */
export const StorefrontUnavailableNotice = ({
  reason,
  children,
}: {
  reason: string | null;
  children: ReactNode;
}) => (
  <p role="status" className="max-w-[110ch] text-copy text-ink-2">
    <strong className="font-semibold text-warning">
      Storefront changes aren't available for this workspace yet
    </strong>{" "}
    · {ensureFullStop(reason)} {children}
  </p>
);
