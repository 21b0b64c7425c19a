/*
 * Renders the connections section of the repricer settings: one row per integration, each with an
 * icon, a detail line, a toned status and sometimes an action. ConnectionsCard turns the
 * integration data it is given into Status pairs, and ConnectionRow only lays them out, so the
 * choice of wording and tone stays in the card. Rendering the card starts no request of its own
 * here; the Walmart import runs when its button is clicked, and its failure appears below the
 * list.
 */
import { BellRing, Plug, Store } from "lucide-react";
import type { ReactNode } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerIntegrations } from "#core/api/records/repricer.ts";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { formatInteger, pluralize } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { RepricerErrorAlert } from "../parts/notices.tsx";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { findEntry } from "../parts/vocabulary.ts";

/**
 * The tone colours the text and the label is the text itself; keeping them in one tuple means a
 * row can't get one without the other.
 */
type Status = [Tone, label: string];

const CONNECTED: Status = ["pass", "Connected"];
const UNAVAILABLE: Status = ["unknown", "Isn't available on your account yet"];
/**
 * Keyed by the status string of the Amazon account. A status without an entry here falls back to a
 * failing "Not connected" in the card, so a new non-failing state needs an entry.
 */
const AMAZON_STATUSES: Record<string, Status> = {
  connected: CONNECTED,
  demo: ["unknown", "Demo Workspace (sample data)"],
};

export function ConnectionsCard({ amazon, walmart }: RepricerIntegrations) {
  const { canWrite } = useRepricerRole();
  // Only the exact value "configured" counts; it decides both the row's status and whether the
  // import button can appear.
  const hasWalmart = walmart.walmart_marketplace === "configured";
  // The pending flag of this write locks the button, and its error feeds the alert under the list.
  const walmartImport = useRepricerWrite({
    send: repricerApi.walmartImport,
    // Counts come from the response: 1 new item among 12 rows gives "Imported 12 Walmart items (1
    // new)."
    successMessage: ({ rows, created }) =>
      `Imported ${formatInteger(rows)} Walmart items (${formatInteger(created)} new).`,
    errorMessage: "Walmart import failed",
  });
  // A non-empty reason from the data wins over the roles. Without one, roles A and B give "Needs
  // the A and B roles."; with no roles either, the detail is false and the row leaves the line
  // out. The connect link tests for "connected" alone, so a demo workspace still offers it.
  const { roles } = amazon;
  return (
    <SettingsSection
      title="Connections"
      description="Metadata only: showing this sends no request to Amazon or Walmart."
      bodyClassName="grid gap-3"
    >
      <ul aria-label="Repricer connections">
        <ConnectionRow
          icon={<PlaneMark plane="amazon" essential decorative />}
          title="Amazon seller account"
          detail={
            amazon.reason ||
            (roles.length > 0 && `Needs the ${roles.join(" and ")} ${pluralize(roles.length, "role")}.`)
          }
          status={findEntry(AMAZON_STATUSES, amazon.status) ?? ["fail", "Not connected"]}
        >
          {amazon.status !== "connected" && (
            <LinkButton href="/integrations" variant="amazon" size="sm">
              <Plug aria-hidden="true" />
              Connect Amazon
            </LinkButton>
          )}
        </ConnectionRow>
        <ConnectionRow
          icon={<BellRing aria-hidden="true" className="size-4" />}
          title="Offer-change notifications"
          detail="How the repricer hears about competitors' price changes between pricing reads."
          status={amazon.notifications?.queue_configured ? ["pass", "Received"] : UNAVAILABLE}
        />
        <ConnectionRow
          icon={<Store aria-hidden="true" className="size-4" />}
          title="Walmart Marketplace"
          detail="Your own Walmart Marketplace API client."
          status={hasWalmart ? CONNECTED : UNAVAILABLE}
        >
          {hasWalmart && canWrite && (
            <Button
              size="sm"
              loading={walmartImport.pending}
              disabled={walmartImport.pending}
              onClick={() => walmartImport.run()}
            >
              Import from Walmart
            </Button>
          )}
        </ConnectionRow>
      </ul>
      <RepricerErrorAlert error={walmartImport.error} />
    </SettingsSection>
  );
}

interface ConnectionRowProps {
  icon: ReactNode;
  title: string;
  /**
   * False, like an empty string, means that no detail paragraph is rendered.
   */
  detail: string | false;
  status: Status;
  /**
   * The row's action, placed after the status; a condition that yields false leaves the place
   * empty.
   */
  children?: ReactNode;
}

const ConnectionRow = ({ icon, title, detail, status: [tone, label], children }: ConnectionRowProps) => (
  <li className="flex items-center gap-3 border-rule py-3 text-copy not-first:border-t first:pt-0 last:pb-0">
    <span className="grid size-8 shrink-0 place-items-center rounded-ctl bg-well text-ink-3">{icon}</span>
    <div className="min-w-0 flex-1">
      <p className="font-medium text-ink">{title}</p>
      {detail && <p className="text-ink-3 text-label">{detail}</p>}
    </div>
    <StatusText tone={tone}>{label}</StatusText>
    {children}
  </li>
);
