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
import { Muted } from "#ui/status/quiet-line.tsx";
import { sellerActivityLink } from "../links.ts";
import { sellerDisplayName } from "../tracked-sellers.ts";
import { storefrontSize } from "./seller-facts.ts";
import { useCheckStorefront } from "./use-tracking.ts";

export interface OfSeller {
  seller: TrackedSeller;
}

export const Paused = () => <StatusText tone="unknown">Paused</StatusText>;

const TRACKING_STATUS_LABELS = {
  active: { tone: "pass", children: "Monitoring" },
  baseline: { tone: "neutral", children: "Baseline pending" },
  blocked: { tone: "warn", children: "Not checked" },
  error: { tone: "fail", children: "Error" },
} as const;

export function TrackingStatusBadge({ seller }: OfSeller) {
  if (!seller.storefront_enabled) return <Muted>Off</Muted>;
  if (seller.status === "paused") return <Paused />;
  const { sf_status } = seller;
  const key =
    sf_status === "blocked" || sf_status === "error"
      ? sf_status
      : seller.sf_baseline_at
        ? "active"
        : "baseline";
  const { tone, children } = TRACKING_STATUS_LABELS[key];
  return (
    <StatusText tone={tone}>
      <ExplainText why={seller.sf_last_error}>{children}</ExplainText>
    </StatusText>
  );
}

export const WatchedByChips = ({
  seller,
  offerWatch = seller.known_asin_enabled,
}: OfSeller & { offerWatch?: boolean }) => (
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
    {!seller.storefront_enabled && !offerWatch && <Muted>Nothing watched</Muted>}
  </span>
);

export const SellerTags = ({ seller }: OfSeller) =>
  [...new Set(seller.tags)].map((tag) => (
    <Badge key={tag} title={tag}>
      <span className="max-w-32 truncate">{tag}</span>
    </Badge>
  ));

const TrackedSellerNameLink = ({ seller }: OfSeller) => (
  <Link
    href={trackedSellerLink(seller.id)}
    title={sellerDisplayName(seller)}
    className="block w-fit max-w-name truncate font-medium text-ink hover:underline"
  >
    {sellerDisplayName(seller)}
  </Link>
);

export const SellerNameCell = ({ seller, children }: OfSeller & { children?: ReactNode }) => (
  <>
    <TrackedSellerNameLink seller={seller} />
    <span className="flex gap-2 text-ink-3 text-meta">
      <span className="font-mono">{seller.seller_id}</span> {children}
    </span>
  </>
);

export const StorefrontSize = ({ seller }: OfSeller) =>
  seller.storefront_enabled ? (
    (storefrontSize(seller) ?? <PlainUnknownValue why="No complete list yet" />)
  ) : (
    <Muted>Off</Muted>
  );

export function CheckStorefrontButton({ seller, ...look }: OfSeller & Pick<ButtonProps, "variant" | "size">) {
  const check = useCheckStorefront(seller.id);
  const canEdit = useCanEdit();
  return (
    <Button
      {...look}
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
export const SellerAlertOffer = ({ seller, inAlert }: OfSeller & { inAlert: boolean }) => (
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
