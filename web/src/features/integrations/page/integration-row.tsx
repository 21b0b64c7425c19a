/*
 * Renders one integration as a list item with a header and details that can be opened. The caller
 * owns the open state: the row reports a click through `onOpenChange` and shows what it gets back
 * in `open`. The header holds the status and the connect button, while the details combine the
 * replaced description, the capabilities, controls specific to the integration, the caller's
 * children and the disconnect button. The details are mounted just while open, so state inside
 * them, such as a typed webhook URL, is lost on closing.
 */
import {
  ChartLine,
  ChevronDown,
  FileText,
  FlaskConical,
  type LucideIcon,
  MessageSquare,
  Puzzle,
  Sheet,
  Sparkles,
  Store,
} from "lucide-react";
import type { ReactNode } from "react";
import type { Integration } from "#core/api/records/integrations.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { IntegrationStatusChip } from "../integration-status.tsx";
import { ConnectButton, DisconnectButton } from "./connect-buttons.tsx";
import { DiscordWebhookBlock } from "./discord-webhook-form.tsx";
import {
  getReplacedDescription,
  integrationHasDetail,
  integrationPlane,
  integrationSubtitle,
  isConnected,
} from "./integration-list.ts";
import { SellerMarketplacesList } from "./seller-marketplaces-list.tsx";

/**
 * Keys without an entry get the puzzle icon.
 */
const INTEGRATION_ICONS: Partial<Record<string, LucideIcon>> = {
  amazon_spapi: Store,
  keepa: ChartLine,
  sample: FlaskConical,
  supplier_csv: FileText,
  google_sheets: Sheet,
  discord: MessageSquare,
  openai: Sparkles,
};

/**
 * A connected integration is managed. Otherwise Discord says "Set up", because its form is in the
 * details, whereas other integrations connect from the header.
 */
function getDetailLabel(integration: Integration): string {
  if (isConnected(integration)) return "Manage";
  return integration.key === "discord" ? "Set up" : "Details";
}

/**
 * The row has no open state of its own, so a parent that ignores `onOpenChange` leaves it as it
 * is.
 */
interface IntegrationRowProps {
  integration: Integration;
  open: boolean;
  onOpenChange(open: boolean): void;
  /** More content for the row's details. */
  children?: ReactNode;
}

export function IntegrationRow({ integration, open, onOpenChange, children }: IntegrationRowProps) {
  const { key, name, status } = integration;
  const Icon = INTEGRATION_ICONS[key] ?? Puzzle;
  // Tests whether children were passed, not whether they render something. An element that renders
  // nothing still gives the row a details button, whereas `false` or `null` doesn't.
  const hasDetail = Boolean(children) || integrationHasDetail(integration);
  // A row without details stays closed even if the caller opens it, for example through a URL
  // hash.
  const isOpen = open && hasDetail;
  const description = getReplacedDescription(integration);
  // `data-open` is undefined when closed, so that the attribute is absent; the `data-open:` style
  // matches its presence, and "false" would match as well. The error boundary is inside the
  // details, so an error thrown while rendering them leaves the header in place.
  return (
    <li
      data-connection={key}
      data-open={isOpen || undefined}
      data-scrolls-itself
      className="border-rule px-panel not-first:border-t data-open:bg-band"
    >
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2 py-3 aura:py-4">
        <span
          data-plane={integrationPlane(key)}
          className="grid size-9 place-items-center rounded-ctl bg-well text-ink-3 data-[plane=amazon]:text-info data-[plane=keepa]:text-notable sleek:hidden"
        >
          <Icon aria-hidden="true" className="size-4.5" />
        </span>
        <div className="min-w-0 flex-1 basis-56">
          <h3 id={`int-${key}`} className="font-semibold text-ink text-subhead">
            {name}
          </h3>
          <p className="text-copy text-ink-2">{integrationSubtitle(integration)}</p>
        </div>
        <div className="ml-auto flex flex-wrap items-center justify-end gap-x-3 gap-y-2 [&>p]:max-w-52">
          <IntegrationStatusChip status={status} />
          <ConnectButton integration={integration} />
          {hasDetail && (
            <Button
              size="sm"
              variant="ghost"
              aria-expanded={isOpen}
              aria-controls={`int-detail-${key}`}
              onClick={() => onOpenChange(!isOpen)}
              className="w-24 justify-end"
            >
              {getDetailLabel(integration)}{" "}
              <ChevronDown aria-hidden="true" className="transition-transform in-aria-expanded:rotate-180" />
              <span className="sr-only">{name}</span>
            </Button>
          )}
        </div>
      </div>
      {isOpen && (
        <div id={`int-detail-${key}`} className="grid gap-5 pb-5 text-copy text-ink-2 aura:pl-12">
          <RetryErrorBoundary>
            {description && <p>{description}</p>}
            <IntegrationCapabilities integration={integration} />
            <IntegrationExtras integration={integration} />
            {children}
            <DisconnectButton integration={integration} />
          </RetryErrorBoundary>
        </div>
      )}
    </li>
  );
}

/**
 * The webhook form appears in any status, since it is how Discord gets connected. The marketplaces
 * need a connected Amazon account. In other cases the result is `false`, which React renders as
 * nothing.
 */
function IntegrationExtras({ integration }: { integration: Integration }) {
  if (integration.key === "discord") return <DiscordWebhookBlock isSaved={isConnected(integration)} />;
  return integration.key === "amazon_spapi" && isConnected(integration) && <SellerMarketplacesList />;
}

/**
 * Badges are separate visually but would run together when read aloud, so a hidden comma follows
 * each one except the last. The names serve as React keys and must be unique within an
 * integration.
 */
const CapabilityNames = byLayout(
  ({ names }: { names: string[] }) => <span>{names.join(", ")}</span>,
  ({ names }: { names: string[] }) => (
    <span className="contents">
      {names.map((name, i) => (
        <Badge key={name}>
          {name}
          {i < names.length - 1 && <span className="sr-only">, </span>}
        </Badge>
      ))}
    </span>
  ),
);

/**
 * Discord's capabilities are left out, so its details go straight to the form. The visible
 * "Provides" is hidden from screen readers, which get a phrase with the integration's name
 * instead.
 */
const IntegrationCapabilities = ({
  integration: { key, name, capabilities },
}: {
  integration: Integration;
}) =>
  key !== "discord" &&
  capabilities.length > 0 && (
    <p className="flex-wrap items-center gap-1.5 aura:flex">
      <span aria-hidden="true" className="text-ink-3">
        Provides{" "}
      </span>
      <span className="sr-only">{name} provides: </span>
      <CapabilityNames names={capabilities} />
    </p>
  );
