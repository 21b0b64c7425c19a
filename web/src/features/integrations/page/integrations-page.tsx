/*
 * Shows the integrations from one query as groups of rows, of which one can be open at a time. The
 * page component filters out hidden integrations and chooses between list, skeleton and error. The
 * group list owns the key of the open row and hands each row its state and a callback, so opening
 * a row closes the one before. Completion of an authorization link sits above the list and renders
 * whatever state the query is in.
 */
import { useQuery } from "@tanstack/react-query";
import { integrationsQuery } from "#core/api/queries.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { AmazonConnectionCheck } from "../amazon-connection-check.tsx";
import { AmazonDataSection } from "../amazon-data/amazon-data-section.tsx";
import {
  connectionSummary,
  groupIntegrations,
  HIDDEN_INTEGRATIONS,
  isConnected,
} from "./integration-list.ts";
import { IntegrationRow } from "./integration-row.tsx";
import { IntegrationLinkCompletion } from "./link-completion.tsx";
import { useIsWorkspaceAdmin } from "./owner-or-admin.tsx";
import { useOpenRow } from "./use-open-row.ts";

export function IntegrationsPage() {
  const { data, error, refetch } = useQuery(integrationsQuery);
  // Undefined means "not loaded" and leads to the skeleton or the error, while an empty array
  // means "loaded" and leads to the empty state.
  const visibleIntegrations = data?.filter(({ key }) => !HIDDEN_INTEGRATIONS.includes(key));
  // Data wins over an error: if a refetch fails after a successful load, the list stays on screen
  // and the error state is skipped.
  return (
    <div className="max-w-280">
      <PageHeader
        title="Integrations"
        plane="both"
        description={
          visibleIntegrations
            ? connectionSummary(visibleIntegrations)
            : "Your Amazon seller account, Google and where alerts go."
        }
        about="Sign in with your Amazon seller account and connect your Google account. Everything else, including Keepa data and the AI assistant, is set up for you by Zanquill. Your Amazon account and Keepa market history are shown side by side, never mixed into one figure."
      />
      <div className="grid gap-4">
        <IntegrationLinkCompletion />
        {!visibleIntegrations && error ? (
          <ErrorState dataName="integrations" error={error} onRetry={refetch} />
        ) : (
          <Surface as="div" padding="none" className="overflow-clip">
            {visibleIntegrations ? (
              <IntegrationGroupList integrations={visibleIntegrations} />
            ) : (
              <IntegrationsSkeleton />
            )}
          </Surface>
        )}
      </div>
    </div>
  );
}

function IntegrationGroupList({ integrations }: { integrations: Integration[] }) {
  // True until the role has loaded, so the connection check can show up briefly for a member and
  // then disappear. Both hooks must stay above the early return, because React needs the same
  // hooks on each render.
  const isAdmin = useIsWorkspaceAdmin();
  const [openKey, setOpenKey] = useOpenRow();
  // Also reached when the service did return integrations but `HIDDEN_INTEGRATIONS` covers them
  // all.
  if (integrations.length === 0)
    return (
      <EmptyState title="No integrations to show">
        Nothing to connect right now. Try again in a moment.
      </EmptyState>
    );

  // A row that closes clears the shared key, and a row that opens replaces it. In the Amazon row,
  // the check needs a connected account and an admin, but the data section needs neither.
  return groupIntegrations(integrations).map(({ id, headingId, title, rows }) => (
    <section key={id} id={id} aria-labelledby={headingId} className="border-rule not-first:border-t">
      <h2 id={headingId} className={`${LABEL_STYLE} px-panel pt-4 pb-2`}>
        {title}
      </h2>
      <ul>
        {rows.map((row) => (
          <IntegrationRow
            key={row.key}
            integration={row}
            open={row.key === openKey}
            onOpenChange={(open) => setOpenKey(open ? row.key : undefined)}
          >
            {row.key === "amazon_spapi" && (
              <>
                {isConnected(row) && isAdmin && (
                  <div className="rounded-card border border-line">
                    <AmazonConnectionCheck />
                  </div>
                )}
                <AmazonDataSection />
              </>
            )}
          </IntegrationRow>
        ))}
      </ul>
    </section>
  ));
}

/**
 * The bars carry no text, so the hidden sentence is what a screen reader gets from this status
 * region.
 */
const IntegrationsSkeleton = () => (
  <div role="status" aria-busy="true">
    <span className="sr-only">Loading integrations…</span>
    <div className="divide-y divide-rule">
      {[1, 2, 3, 4, 5].map((row) => (
        <div key={row} className="flex items-center gap-4 px-panel py-5">
          <div className="grid flex-1 gap-2">
            <Skeleton className="h-4 w-40" />
            <Skeleton className="h-3 w-3/5" />
          </div>
          <Skeleton className="h-5 w-20" />
        </div>
      ))}
    </div>
  </div>
);
