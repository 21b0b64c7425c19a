/*
 * Renders the step of a shipment plan in which products are put into boxes. The box list lives in
 * the `store` that the caller passes in; the step subscribes to it, builds the row view and the
 * edit actions on top, and hands these shared objects to the toolbar, the grid and the status bar.
 * Edits go back through the store or the actions, and the changed list then renders the step
 * again. Creating case-pack boxes runs beside this and locks editing while it is busy.
 */
import { Plus } from "lucide-react";
import { useState, useSyncExternalStore } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { KEY_CAP_STYLE } from "#frame/keyboard/key-combo.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { getCommonUnit } from "../box.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import { PlanNote, PlanProblems } from "../parts/plan-parts.tsx";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { useShipmentDefaults } from "../preferences/use-shipment-settings.ts";
import { BoxGrid } from "./box-grid.tsx";
import { CasePackDialog } from "./case-pack-dialog.tsx";
import { PackStatusBar } from "./pack-status-bar.tsx";
import { PackToolbar } from "./pack-toolbar.tsx";
import { useBoxActions } from "./use-box-actions.ts";
import { useCasePack } from "./use-case-pack.ts";
import { useGridView } from "./use-grid-view.ts";

interface PackStepProps {
  plan: ShipmentPlan;
  store: BoxAutosave;
  onBack(): void;
  onContinue(): void;
}

export function PackStep({ plan, store, onBack, onContinue }: PackStepProps) {
  // The snapshot is the box array itself, and React compares snapshots by identity. An edit
  // therefore has to put a new array into the store; a change made inside the current array would
  // not render this step again.
  const boxes = useSyncExternalStore(store.subscribe, () => store.get().boxes);
  // This is undefined as long as the settings have no data, so "Add box" can pass no default box
  // at all.
  const defaultBox = useShipmentDefaults().data?.box;
  const view = useGridView(boxes);
  const actions = useBoxActions(plan.id, store, view);
  const casePack = useCasePack(plan.id, store);
  // The initial value is worked out once, on the first render; after that only the toolbar's
  // checkbox changes it. It starts on if the boxes lack a common dimension unit or a common weight
  // unit. With one box in inches and one in centimetres, for example, the units are shown per box
  // from the start. The length check keeps it off for a plan without boxes, which has no units to
  // compare.
  const [showsUnitsPerBox, setShowsUnitsPerBox] = useState(
    () =>
      boxes.length > 0 && !(getCommonUnit(boxes, "dimension_unit") && getCommonUnit(boxes, "weight_unit")),
  );
  // Both the user's role and the plan must allow edits. `canEdit` decides whether editing controls
  // exist, while `disabled` below also covers the busy time, so the buttons stay visible but
  // locked during case packing.
  const canEdit = useShipmentRoles().canDraft && plan.editable_boxes;
  // Disable the fields while case-pack boxes are created, because the response replaces all boxes.
  const editingProps = { canEdit, disabled: !canEdit || casePack.isBusy };

  // "Case-pack boxes" needs at least one product with both numbers set and not zero: 12 units per
  // box with 0 boxes doesn't count.
  return (
    <>
      <Panel
        title="Boxes"
        description={
          <>
            One row per box. Arrow keys and Tab move between cells, <kbd className={KEY_CAP_STYLE}>+</kbd>{" "}
            puts what's left of a product in the box, <kbd className={KEY_CAP_STYLE}>Enter</kbd> on the last
            row adds a box, and a column of numbers can be pasted from a spreadsheet.
          </>
        }
        actions={
          canEdit && (
            <>
              <Button
                size="sm"
                title="One box per case, from each product's units per box × boxes"
                loading={casePack.isBusy}
                disabled={casePack.isBusy || !plan.items.some((item) => item.units_per_box && item.boxes)}
                onClick={casePack.start}
              >
                Case-pack boxes
              </Button>
              <Button
                size="sm"
                disabled={casePack.isBusy}
                onClick={() => actions.addBox("length", defaultBox)}
              >
                <Plus aria-hidden="true" />
                Add box
              </Button>
            </>
          )
        }
        className="[&>[data-slot=panel-header]>div]:flex-nowrap [&>[data-slot=panel-header]>div]:items-start [&>[data-slot=panel-header]>div>.ml-auto]:shrink-0"
        bodyClassName="grid gap-3"
      >
        {plan.locked_reason && <PlanNote>{plan.locked_reason}</PlanNote>}
        <PackToolbar
          plan={plan}
          store={store}
          boxes={boxes}
          view={view}
          {...editingProps}
          showsUnitsPerBox={showsUnitsPerBox}
          onShowUnitsPerBox={setShowsUnitsPerBox}
        />
        {boxes.length === 0 ? (
          <EmptyState title="No boxes yet">
            Add a box, or set a case pack on your products and let Zanquill make one box per case.
          </EmptyState>
        ) : (
          <BoxGrid
            boxes={boxes}
            items={plan.items}
            view={view}
            actions={actions}
            {...editingProps}
            showsUnitsPerBox={showsUnitsPerBox}
          />
        )}
        <PlanProblems plan={plan} />
        <p className="text-ink-3 text-label">
          Amazon's limits: 25 in (63.5 cm) on any side and 50 lb (22.68 kg) per box, unless the box holds one
          oversize unit. Small parcel shipments take up to 200 boxes.
        </p>
      </Panel>
      <PackStatusBar plan={plan} store={store} view={view} onBack={onBack} onContinue={onContinue} />
      <CasePackDialog casePack={casePack} />
    </>
  );
}
