/*
 * Renders the shipments page: header, totals, filters and table. The chosen filters are state of
 * this page and drive the list query, whose plans feed both the totals and the table. Creating a
 * shipment or opening a row leads to the plan's own page. Drafting actions appear only for users
 * who may draft, while the settings are open to everyone who sees the page.
 */
import { CloudDownload, Plus, Settings2 } from "lucide-react";
import { useState } from "react";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { FiguresSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import { getPlanUrl } from "../parts/links.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { useCreateShipment, useImportAmazonPlans, useShipmentList } from "../parts/use-shipments.ts";
import { ShipmentSettingsSheet } from "../preferences/settings-sheet.tsx";
import { shipmentListColumns } from "./shipment-columns.tsx";
import { hasActiveFilters, NO_FILTERS, ShipmentFilters } from "./shipment-filters.tsx";
import { ShipmentTotals } from "./shipment-totals.tsx";

export function ShipmentsListPage() {
  const { canDraft } = useShipmentRoles();
  const navigate = useAppNavigate();
  // The filters live only as long as the page is mounted, so they start out empty again on the
  // next visit.
  const [filters, setFilters] = useState(NO_FILTERS);
  const [isSettingsOpen, setSettingsOpen] = useState(false);
  const list = useShipmentList(filters);
  const createShipment = useCreateShipment();
  // The defaults let the table render with no rows before there is data, and also after a failed
  // first load.
  const { plans = [], total = 0 } = list.data ?? {};
  // Checks the filters the list reports as shown as well as the chosen ones, because the two can
  // differ while a change is loading. Right after "Clear", an empty table that still belongs to
  // the old filters then counts as filtered, and doesn't invite the user to start a first
  // shipment.
  const hasFilters = hasActiveFilters(list.shownFilters) || hasActiveFilters(filters);

  // Used for the header and for the empty state. Both buttons share one pending flag, so starting
  // a draft with either disables both, and a double-click creates a single draft. Without the
  // right to draft, this returns false and React renders nothing.
  const renderCreateButton = (label: string, size?: "sm") =>
    canDraft && (
      <Button
        variant="primary"
        size={size}
        loading={createShipment.pending}
        disabled={createShipment.pending}
        onClick={() => createShipment.run(undefined, { onSuccess: ({ id }) => navigate(getPlanUrl(id)) })}
      >
        <Plus aria-hidden="true" />
        {label}
      </Button>
    );

  // The table also counts as loading when an update runs and there are no rows to keep on screen.
  // The note below it appears only if the server knows more plans than it returned: with 50 rows
  // and a total of 120, it says that 50 of 120 are shown.
  return (
    <>
      <PageHeader
        title="Shipments"
        about="Plan FBA shipments in three steps: add products, pack boxes, confirm with Amazon. Labels, tracking and check-in stay together here."
        secondaryActions={
          <>
            {canDraft && <FindPlansButton />}
            <Button variant="ghost" onClick={() => setSettingsOpen(true)}>
              <Settings2 aria-hidden="true" />
              Settings
            </Button>
          </>
        }
        primaryAction={renderCreateButton("New shipment")}
        metrics={
          list.loading ? (
            <FiguresSkeleton />
          ) : (
            list.data && (plans.length > 0 || hasFilters) && <ShipmentTotals plans={plans} />
          )
        }
      />
      <DataTable
        id="shipments.list"
        caption="Shipments, newest activity first"
        noun="shipment"
        dataName="your shipments"
        columns={shipmentListColumns}
        rows={plans}
        rowKey={({ id }) => id}
        rowLabel={({ name }) => name}
        naturalOrder
        onRowOpen={({ id }) => navigate(getPlanUrl(id))}
        loading={list.loading || (list.updating && plans.length === 0)}
        refetching={list.fetching}
        error={list.error}
        onRetry={list.retry}
        filtered={hasFilters}
        toolbar={<ShipmentFilters filters={filters} onChange={setFilters} />}
        note={
          total > plans.length &&
          `Showing ${formatInteger(plans.length)} of ${formatInteger(total)}. Narrow the search to find older shipments.`
        }
        empty={{
          noMatches: (
            <NoMatches onClear={() => setFilters(NO_FILTERS)}>No shipment matches these filters</NoMatches>
          ),
          firstRun: (
            <EmptyState
              title="No shipments yet"
              actions={renderCreateButton("Start your first shipment", "sm")}
            >
              Add products from your synced FBA inventory, pack them into boxes and let Amazon place them.
              Plans you made in Seller Central appear here after “Find Seller Central plans”.
            </EmptyState>
          ),
        }}
      />
      <ShipmentSettingsSheet open={isSettingsOpen} onClose={() => setSettingsOpen(false)} />
    </>
  );
}

/**
 * A component of its own, so the import hook runs only for users who may draft. In a Demo
 * Workspace the button stays visible but disabled, and its title explains why.
 */
function FindPlansButton() {
  const { isDemo } = useShipmentRoles();
  const importPlans = useImportAmazonPlans();
  return (
    <AmazonActionButton
      variant="ghost"
      pending={importPlans.pending}
      disabled={isDemo}
      title={
        isDemo
          ? "A Demo Workspace has no Amazon account to read plans from"
          : "Reads the inbound plans made in Seller Central (read only)"
      }
      onClick={() => importPlans.run()}
    >
      <CloudDownload aria-hidden="true" />
      Find Seller Central plans
    </AmazonActionButton>
  );
}
