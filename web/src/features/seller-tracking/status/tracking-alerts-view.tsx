/*
 * Shows two panels side by side: the workspace's monitoring budget and the alert preferences of
 * the tracked sellers. Each panel loads its own data, so one can fail or retry without the other.
 * The budget panel passes the loaded settings to the form, which does the saving. The seller panel
 * collects the ids of all loaded sellers and gives them to a sheet that edits them in bulk.
 */
import { useQuery } from "@tanstack/react-query";
import { Bell } from "lucide-react";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { BulkAlertPreferencesSheet } from "../prefs/bulk-alert-preferences-sheet.tsx";
import { useTrackedSellersByName } from "../use-tracked-sellers.ts";
import { MonitoringBudgetForm } from "./monitoring-budget-form.tsx";

const BODY_STYLE = "grid content-start gap-4 text-copy text-ink-2";

export const TrackingAlertsView = () => (
  <PanelGrid cols={2}>
    <BudgetPanel />
    <SellerAlertsPanel />
  </PanelGrid>
);

function BudgetPanel() {
  // Until `me` is loaded, the role is undefined. The form takes the result as `canEdit`, which
  // disables the field and removes the save button.
  const canAdmin = isOwnerOrAdmin(useAuth().me?.role);
  // The form's save names this same query key as the one to update. If the keys differed, the form
  // would go on comparing its text with the old budget.
  const {
    data: settings,
    error,
    refetch,
  } = useQuery({ queryKey: qk.storefrontSettings, queryFn: endpoints.storefrontSettings });
  // Loaded settings come before the error, so a failed refetch doesn't replace the form and the
  // text typed in it. The error shows only when there is nothing to edit.
  return (
    <Panel title="Monitoring budget" bodyClassName={BODY_STYLE}>
      <p>
        Scheduled storefront checks stop for the day once this workspace has used this many Keepa tokens; they
        continue after midnight UTC. A check costs about 10 tokens, plus any listing-age lookups and price
        checks you allow per seller. Your personal daily Keepa allowance also applies.
      </p>
      {settings ? (
        <MonitoringBudgetForm settings={settings} canEdit={canAdmin} />
      ) : error ? (
        <ErrorState error={error} onRetry={refetch} dataName="the monitoring budget" />
      ) : (
        <RowsSkeleton rows={1} />
      )}
      {!canAdmin && <p className="text-ink-3 text-label">Only owners and admins can change the budget.</p>}
    </Panel>
  );
}

function SellerAlertsPanel() {
  const canEdit = useCanEdit();
  const { data: sellers, error, refetch } = useTrackedSellersByName();
  // Empty while the list loads and after a failed first load, which keeps the edit button
  // disabled.
  const ids = sellers?.map(({ id }) => id) ?? [];
  const [isEditing, setEditing] = useState(false);
  // The edit button is visible but disabled during loading. It disappears only if loading failed
  // and no earlier list is there; the error then takes its place, while the link to the
  // notification settings stays.
  return (
    <Panel
      title="Alerts per seller"
      bodyClassName={BODY_STYLE}
      footer="To edit a few sellers, select them under Sellers and choose Alert preferences, or open a seller's page."
    >
      <p>
        Each tracked seller has its own alert types, thresholds, channels (in-app, desktop pop-up, email) and
        a daily notification limit. Changes for one seller are grouped into a single notification; anything
        over the daily limit waits for the next day. Your personal notification settings apply too.
      </p>
      {!sellers && error && <ErrorState error={error} onRetry={refetch} dataName="your tracked sellers" />}
      <div className="flex flex-wrap gap-2">
        {(sellers || !error) && (
          <Button disabled={!canEdit || ids.length === 0} onClick={() => setEditing(true)}>
            <Bell aria-hidden="true" />
            Edit preferences for all {formatInteger(ids.length)} sellers
          </Button>
        )}
        <LinkButton href="/settings/notifications" variant="plain">
          Your notification settings
        </LinkButton>
      </div>
      <BulkAlertPreferencesSheet ids={ids} open={isEditing} onClose={() => setEditing(false)} />
    </Panel>
  );
}
