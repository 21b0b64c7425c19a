/*
 * Shows the alert editors in one drawer and picks the editor by the kind of target: a product
 * list, seller activity, or a new alert. The sheet hands its callbacks to the chosen editor, which
 * uses them to report unsaved input and completion. For a new alert, AlertKindSwitch stands
 * between the sheet and two editors: it combines their unsaved state and closes the drawer only
 * when the other editor has no unsaved input.
 */
import { type ReactNode, useEffect, useState } from "react";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { AlertRuleForm } from "../alert-rule-form.tsx";
import { AlertRuleEditorSheet, type EditorCallbacks } from "../rule-list/alert-rule-editor-sheet.tsx";
import { SellerActivityAlertEditor } from "../seller-activity/editor/seller-activity-alert-editor.tsx";
import { useOfferWatch } from "../seller-activity/use-offer-watch.ts";
import type { AlertsDrawerTarget } from "./alerts-target.ts";
import { WatchlistAlertRule } from "./watchlist-alert-rule.tsx";

interface AlertsDrawerProps {
  target: AlertsDrawerTarget;
  /** Switches the drawer to a new alert. */
  onCreate: () => void;
  onClose: () => void;
}

export function AlertsDrawer({ target, onCreate, onClose }: AlertsDrawerProps) {
  // Read here for the title alone, which says "Edit" when the seller activity alert already
  // exists.
  const { isConfigured } = useOfferWatch();
  const titles = {
    list: "Alert on this list",
    seller: `${isConfigured ? "Edit" : "New"} seller activity alert`,
    new: "New alert",
  };
  return (
    <AlertRuleEditorSheet
      title={titles[target.kind]}
      description={
        target.kind === "seller"
          ? "Which sellers, on which products, what to hear about and how."
          : "Pick what to watch and when to hear about it."
      }
      onClose={onClose}
    >
      {(callbacks) => {
        // Checking the kind also narrows the type of the target, so each branch can read the
        // fields of its own kind.
        if (target.kind === "seller")
          return <SellerActivityAlertEditor prefill={target.prefill} {...callbacks} />;
        if (target.kind === "new") return <AlertKindSwitch asin={target.asin} callbacks={callbacks} />;
        return (
          <WatchlistAlertRule id={target.id} plane={target.plane} callbacks={callbacks} onCreate={onCreate} />
        );
      }}
    </AlertRuleEditorSheet>
  );
}

/**
 * The constant assertion keeps the values as literals, so Kind is derived from this list and can't
 * drift from the switch's options.
 */
const KINDS = [
  { value: "product", label: "A product condition" },
  { value: "seller", label: "Seller activity" },
] as const;
type Kind = (typeof KINDS)[number]["value"];

/** Lets the user choose the kind of alert. Each kind keeps its input while the user works on the other. */
function AlertKindSwitch({
  asin,
  callbacks: { onDone, onDirtyChange },
}: {
  asin: string;
  callbacks: EditorCallbacks;
}) {
  const [kind, setKind] = useState<Kind>("product");
  // An editor is mounted when its kind is first shown and then stays mounted. The seller editor
  // therefore doesn't exist until the user switches to it.
  const [openedKinds, setOpenedKinds] = useState<readonly Kind[]>([kind]);
  const [isProductDirty, setProductDirty] = useState(false);
  const [isSellerDirty, setSellerDirty] = useState(false);
  // The sheet gets one combined flag. If each editor reported to it directly, an untouched editor
  // could hide the unsaved input in the other.
  const isDirty = isProductDirty || isSellerDirty;
  useEffect(() => onDirtyChange(isDirty), [onDirtyChange, isDirty]);
  const { isConfigured } = useOfferWatch();

  function showKind(next: Kind) {
    setKind(next);
    // Kinds can repeat in this list, which has no effect because it is only searched with
    // includes.
    setOpenedKinds([...openedKinds, next]);
  }
  // Called when one editor is done while the other has unsaved input. Dropping the finished kind
  // unmounts its editor, so switching back to it starts an empty form instead of showing the saved
  // alert again.
  function continueWith(remainingKind: Kind) {
    setKind(remainingKind);
    setOpenedKinds([remainingKind]);
  }
  // Hides the editor that isn't chosen instead of removing it, because unmounting would lose its
  // input.
  const renderEditor = (editorKind: Kind, form: ReactNode) =>
    openedKinds.includes(editorKind) && (
      <div hidden={kind !== editorKind} className="flex flex-1 flex-col">
        {form}
      </div>
    );

  return (
    <>
      <div className="grid gap-4 px-5 pt-5 aura:px-6">
        <SegmentSwitch label="Kind of alert" options={KINDS} value={kind} onChange={showKind} />
        {kind === "seller" && isConfigured && (
          <Callout role="status">
            Your workspace has one seller activity alert. Add sellers and products to it here.
          </Callout>
        )}
      </div>
      {renderEditor(
        "product",
        <AlertRuleForm
          inDrawer
          defaultAsin={asin}
          onDone={() => (isSellerDirty ? continueWith("seller") : onDone())}
          onDirtyChange={setProductDirty}
        />,
      )}
      {renderEditor(
        "seller",
        <SellerActivityAlertEditor
          prefill={{ asin }}
          onDone={() => (isProductDirty ? continueWith("product") : onDone())}
          onDirtyChange={setSellerDirty}
        />,
      )}
    </>
  );
}
