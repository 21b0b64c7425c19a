/*
 * Draws the product list of a shipment plan, with its label printing, prep check, cost lots and
 * the button that leads on to packing. Everything shown is derived from the plan passed in on each
 * render; the one piece of local state is the list of item ids whose labels are to be printed. A
 * row or the panel's print button fills that list, which gives the dialog its labels, and closing
 * the dialog empties it. Role and plan flags decide which controls appear.
 */
import { Printer } from "lucide-react";
import { useState } from "react";
import type { PrepCoverage, ShipmentPlan } from "#core/api/records/shipments.ts";
import { marketplaceName } from "#features/listings/amazon-names.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { fnskuLabelsFor } from "../labels/label-documents.ts";
import { PrintFnskuLabelsDialog } from "../labels/print-fnsku-labels-dialog.tsx";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import { PlanNote } from "../parts/plan-parts.tsx";
import { useAmazonStep } from "../parts/use-amazon-step.ts";
import { useShipmentCostLots } from "../parts/use-plan-writes.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { countPlannedUnits } from "../plan-stages.ts";
import { AddProductsPanel } from "./add-products-panel.tsx";
import { PlanItemRow } from "./plan-item-row.tsx";

interface ProductsStepProps {
  plan: ShipmentPlan;
  onContinue(): void;
}

/**
 * Role, plan origin and lock state are combined here once and handed down, so the rows receive
 * finished answers and don't work out permissions themselves. The plan's items are never changed
 * here; edits go through the child components.
 */
export function ProductsStep({ plan, onContinue }: ProductsStepProps) {
  const { items } = plan;
  const { canDraft, isDemo } = useShipmentRoles();
  // One runner serves the plan, and its pendingStep names the step under way. The button compares
  // that name with "prep-details", so it shows as pending for its own step only.
  const runner = useAmazonStep(plan.id);
  // Ids are kept instead of items, so the labels follow the current plan when it is refreshed
  // while the dialog is open. An empty list means that nothing is to be printed.
  const [itemIdsToPrint, setItemIdsToPrint] = useState<readonly string[]>([]);
  // Adding products and editing rows need both the role and the plan's consent. Costs and the prep
  // check depend on isOwnPlan instead, so they stay available on a draft plan whose items can no
  // longer be edited.
  const canEditItems = canDraft && plan.editable_items;
  const isOwnPlan = canDraft && plan.origin === "draft";
  // Items without an FNSKU have no label to print and are left out. If none has one, the print
  // button is disabled.
  const printableIds = items.filter(({ fnsku }) => fnsku).map(({ id }) => id);
  // Filtering the plan's items keeps their order and drops ids that have left the plan: ids c, a,
  // x with items a, b, c give a, c. When nothing is left, the dialog gets null for its labels.
  const itemsToPrint = items.filter(({ id }) => itemIdsToPrint.includes(id));

  return (
    <>
      {canEditItems && <AddProductsPanel plan={plan} />}
      <Panel
        flush
        title="In this shipment"
        description={`${formatInteger(items.length)} products · ${formatInteger(countPlannedUnits(items))} units`}
        actions={
          <>
            {isOwnPlan && (
              <AmazonActionButton
                variant="quiet"
                size="sm"
                pending={runner.pendingStep === "prep-details"}
                disabled={items.length === 0 || isDemo}
                title={
                  isDemo
                    ? "Amazon actions need your own seller account: a Demo Workspace can't ask Amazon"
                    : "Reads Amazon's prep requirements for these products in this shipment's marketplace"
                }
                onClick={() => runner.run("prep-details")}
              >
                Check prep requirements
              </AmazonActionButton>
            )}
            <Button
              size="sm"
              disabled={printableIds.length === 0}
              onClick={() => setItemIdsToPrint(printableIds)}
            >
              <Printer aria-hidden="true" />
              Print FNSKU labels
            </Button>
          </>
        }
        footer={
          <div className="flex flex-wrap items-center justify-end gap-2">
            <p className="mr-auto">Buy costs become cost lots (Profit Analytics) only when you add them.</p>
            {canDraft && <CostLotButtons plan={plan} />}
            <Button variant="primary" disabled={items.length === 0} onClick={onContinue}>
              Continue to packing
            </Button>
          </div>
        }
      >
        <div className="grid gap-2 px-panel pb-3 empty:hidden">
          {isDemo && isOwnPlan && (
            <PlanNote>Checking prep requirements asks Amazon, which a Demo Workspace can't do.</PlanNote>
          )}
          {plan.locked_reason && <PlanNote>{plan.locked_reason}</PlanNote>}
          {plan.prep_coverage && <PrepCoverageNote coverage={plan.prep_coverage} />}
        </div>
        {items.length === 0 ? (
          <EmptyState title="No products yet">
            Search your synced FBA inventory by SKU, ASIN, FNSKU, title or barcode (UPC, EAN, ISBN, GTIN) and
            add what you're sending.
          </EmptyState>
        ) : (
          <ul ref={enableRowNavigation} aria-label="Products in this shipment" className="@container">
            {items.map((item) => (
              <PlanItemRow
                key={item.id}
                planId={plan.id}
                item={item}
                canEditItem={canEditItems}
                canEditCosts={isOwnPlan}
                onPrint={setItemIdsToPrint}
              />
            ))}
          </ul>
        )}
      </Panel>
      <PrintFnskuLabelsDialog
        labels={
          itemsToPrint.length > 0 ? itemsToPrint.flatMap((item) => fnskuLabelsFor(item, item.quantity)) : null
        }
        productCount={itemsToPrint.length}
        onClose={() => setItemIdsToPrint([])}
      />
    </>
  );
}

function PrepCoverageNote({ coverage }: { coverage: PrepCoverage }) {
  const { marketplace_id, observed_at, requested, returned, missing, unknown_category, stale } = coverage;
  const age = useAge(observed_at);
  // Conditions that don't hold leave false in the list, and the filter removes it, so the length
  // counts real warnings and picks the note's colour. Each text starts with a space because they
  // are joined without a separator: missing A and B gives " Unknown for A, B." right after the
  // sentence before it.
  const warnings = [
    missing.length > 0 && ` Unknown for ${missing.join(", ")}.`,
    unknown_category.length > 0 && ` Prep category still to set for ${unknown_category.join(", ")}.`,
    stale && " A prep change completed since: check again for Amazon's current details.",
  ].filter(Boolean);
  return (
    <PlanNote variant={warnings.length > 0 ? "caution" : "neutral"}>
      Prep requirements ({marketplaceName(marketplace_id)}
      {age && `, read ${age}`}): Amazon returned details for {formatInteger(returned)} of{" "}
      {formatCount(requested, "product")}.{warnings.join("")}
    </PlanNote>
  );
}

/**
 * The two buttons are independent: a plan can show both, one or neither. The counts only label
 * them, as run() is called without a list of items. Each is disabled while its own write is
 * pending, so a second click can't start it twice.
 */
function CostLotButtons({ plan: { id, items } }: { plan: ShipmentPlan }) {
  const { add, sync } = useShipmentCostLots(id);
  const changedCount = items.filter(({ cost_lot }) => cost_lot?.status === "diverged").length;
  // The comparison with null lets a cost of zero count as a cost. Three items without a lot and
  // with costs of 0, null and 4.5 give 2.
  const missingCount = items.filter(({ unit_cost, cost_lot_id }) => unit_cost != null && !cost_lot_id).length;
  return (
    <>
      {changedCount > 0 && (
        <Button
          title="Bring the cost lots made from this shipment in line with its products"
          loading={sync.pending}
          disabled={sync.pending}
          onClick={() => sync.run()}
        >
          Update {formatCount(changedCount, "cost lot")}
        </Button>
      )}
      {missingCount > 0 && (
        <Button loading={add.pending} disabled={add.pending} onClick={() => add.run()}>
          Add {formatInteger(missingCount)} to cost lots
        </Button>
      )}
    </>
  );
}
