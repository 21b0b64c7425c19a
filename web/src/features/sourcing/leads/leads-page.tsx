/*
 * Lays out the leads page and connects its hooks: the view holds the filters, order, paging and
 * selection, the list loads from them, and the open lead is looked up in the loaded items. Table,
 * pipeline strip, plane switch and inspector then share that state. Each way to leave the open
 * lead that is handled here, whether by opening another, switching planes or closing, first asks
 * `confirmClose`, and nothing changes if the answer is no.
 */
import { Download } from "lucide-react";
import { type DataPlane, endpoints } from "#core/api/endpoints.ts";
import type { LeadFilterQuery, PlaneLead } from "#core/api/records/sourcing.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useExport } from "#ui/hooks/use-export.ts";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { formatResearchLabel, PlaneSwitch } from "#ui/product/data-plane.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { LeadsSheetsMenu } from "../sheets/leads-sheets-menu.tsx";
import { LeadInspector } from "./inspector/lead-inspector.tsx";
import { getAmazonLeadIds, getLeadKey, type LeadRef } from "./lead.ts";
import { MAX_LEADS } from "./list/lead-pages.ts";
import { LeadPipelineStrip } from "./list/lead-pipeline-strip.tsx";
import { LEAD_SOURCES } from "./list/no-leads.tsx";
import { useLeadList } from "./list/use-lead-list.ts";
import { useLeadNavigation } from "./list/use-lead-navigation.ts";
import { useLeadView } from "./list/use-lead-view.ts";
import { getLinkedLead, useOpenLead } from "./list/use-open-lead.ts";
import { useStableRows } from "./list/use-stable-rows.ts";
import { LeadTable } from "./table/lead-table.tsx";

export function LeadsPage() {
  const view = useLeadView();
  const loadedList = useLeadList(view.query, view.values.sort, view.paging);
  // Looks in the list as loaded, before `useStableRows`, which needs to know whether a lead is
  // open.
  const { lead, isDeleted, open: showLead, close } = useOpenLead(loadedList.items);
  // Replaces only the items; counts, totals and stages stay as loaded. The table and the
  // navigation have to use this `list`, so that both follow the same row order.
  const list = { ...loadedList, items: useStableRows(loadedList, view.values.sort, lead !== undefined) };
  // Compares keys instead of ids, because only the key is unique across both planes. The result is
  // falsy if no lead is open or none is given.
  const isOpenLead = (other: LeadRef | null) => lead && other && getLeadKey(other) === getLeadKey(lead);
  // A link closes the inspector unless it leads to the open lead.
  const closingPart = useClosingPart((query) => !isOpenLead(getLinkedLead(query)));
  // Opening the lead that is already open skips the question, since its form stays as it is.
  async function openLead(next: PlaneLead) {
    if (isOpenLead(next) || (await confirmClose(closingPart))) showLead(next);
  }
  // Previous and next go through `openLead` as well, so they can't bypass the confirmation.
  const { onPrev, onNext, enterForm, openForm, returnToRow } = useLeadNavigation(lead, list, view, openLead);
  const { plane } = list;
  const activeKey = lead && getLeadKey(lead);
  // "All" only works up to this many leads, and the list may have grown since it was chosen.
  if (view.pageSize === "all" && list.total > MAX_LEADS) view.setPageSize(100);

  // Asks before it changes anything, so a refusal leaves the plane, page and selection as they
  // were.
  async function choosePlane(newPlane: DataPlane) {
    if (!(await confirmClose(closingPart))) return;
    list.choose(newPlane);
    // The page number and the selection belong to the old plane's list: page 5 may not exist in
    // the new one.
    view.setPage(0);
    view.clearSelection();
    close();
  }
  // Called by the split view and by the inspector itself. `returnToRow` runs while the lead is
  // still open, before `close` clears it.
  async function closeInspector() {
    if (!(await confirmClose(closingPart))) return;
    returnToRow();
    close();
  }

  // The inspector is keyed by the lead's key, so another lead gets a new inspector with its own
  // form state instead of inheriting the last one's. `ClosingPartContext` passes down the same
  // part that `confirmClose` asks about, so guards inside the inspector can take part. The sheets
  // menu gets undefined if nothing is selected, but an empty list if only Keepa leads are.
  return (
    <>
      <PageHeader
        title="Leads"
        description="Products you're thinking about buying, from first look to selling."
        about="Products you're thinking about buying, tracked from first look to selling. Open one to see its profit and edit it beside the list. Your Amazon research leads and Keepa research leads are separate lists."
        status={
          list.showSwitch ? (
            <PlaneSwitch label="Leads" value={plane} counts={list.counts} onChange={choosePlane} />
          ) : (
            // Reserve the switch's space, so that the actions don't move when it appears.
            !list.settled && !list.merged && <span className="w-78" />
          )
        }
        secondaryActions={
          <>
            <ExportButton query={view.query} plane={plane} />
            <LeadsSheetsMenu
              plane={plane}
              leadIds={view.selected.size > 0 ? getAmazonLeadIds(view.selected) : undefined}
            />
          </>
        }
        primaryAction={
          <Button asChild variant="primary">
            <Link href={LEAD_SOURCES[plane].href}>Find leads in {LEAD_SOURCES[plane].name}</Link>
          </Button>
        }
      />
      <LeadPipelineStrip
        counts={list.stages}
        roi={list.roi}
        value={view.pipelineStage}
        onValueChange={view.chooseStage}
      />
      <SplitView
        className="mt-4"
        storageKey="leads"
        defaultWidth={460}
        inspectorLabel="Lead details"
        caption={lead?.asin}
        onPrev={onPrev}
        onNext={onNext}
        onClose={closeInspector}
        inspector={
          lead && (
            <ClosingPartContext value={closingPart}>
              <LeadInspector key={activeKey} lead={lead} isDeleted={isDeleted} onClose={closeInspector} />
            </ClosingPartContext>
          )
        }
        list={
          <section aria-label={`${formatResearchLabel(list.source)} leads`}>
            {list.settled ? (
              <LeadTable
                view={view}
                list={list}
                activeKey={activeKey}
                onOpen={openLead}
                onEdit={openForm}
                onActiveRowEnter={enterForm}
              />
            ) : (
              <TableSkeleton rows={8} />
            )}
          </section>
        }
      />
    </>
  );
}

/**
 * Exports by the list's filters and plane. Order, paging and selection aren't passed, so selecting
 * rows doesn't narrow the file.
 */
function ExportButton({ query, plane }: { query: LeadFilterQuery; plane: DataPlane }) {
  const { run, pending } = useExport({
    send: () => endpoints.exportLeads(query, plane),
    getFileName: () => "zanquill-leads.csv",
    successMessage: "CSV export downloaded",
  });
  // Disabled while an export runs, so that a second click can't start another. The icon is left
  // out during that time, when the button shows its loading state.
  return (
    <Button type="button" loading={pending} disabled={pending} onClick={() => run()}>
      {!pending && <Download aria-hidden="true" />}
      Export CSV
    </Button>
  );
}
