import { type ReactNode, useEffect, useState } from "react";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { AlertRuleForm } from "../alert-rule-form.tsx";
import { AlertRuleEditorSheet, type EditorWiring } from "../rule-list/alert-rule-editor-sheet.tsx";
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
  const { configured } = useOfferWatch();
  const titles = {
    list: "Alert on this list",
    seller: `${configured ? "Edit" : "New"} seller activity alert`,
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
      {(wiring) => {
        if (target.kind === "seller")
          return <SellerActivityAlertEditor prefill={target.prefill} {...wiring} />;
        if (target.kind === "new") return <AlertKindSwitch asin={target.asin} wiring={wiring} />;
        return <WatchlistAlertRule id={target.id} plane={target.plane} wiring={wiring} onCreate={onCreate} />;
      }}
    </AlertRuleEditorSheet>
  );
}

const KINDS = [
  { value: "product", label: "A product condition" },
  { value: "seller", label: "Seller activity" },
] as const;
type Kind = (typeof KINDS)[number]["value"];

/** Lets the user choose the kind of alert. Each kind keeps its input while the user works on the other. */
function AlertKindSwitch({
  asin,
  wiring: { onDone, onDirtyChange },
}: {
  asin: string;
  wiring: EditorWiring;
}) {
  const [kind, setKind] = useState<Kind>("product");
  const [opened, setOpened] = useState<readonly Kind[]>([kind]);
  const [isProductDirty, setProductDirty] = useState(false);
  const [isSellerDirty, setSellerDirty] = useState(false);
  const isDirty = isProductDirty || isSellerDirty;
  useEffect(() => onDirtyChange(isDirty), [onDirtyChange, isDirty]);
  const { configured } = useOfferWatch();

  function show(next: Kind) {
    setKind(next);
    setOpened([...opened, next]);
  }
  function goOnWith(other: Kind) {
    setKind(other);
    setOpened([other]);
  }
  const editor = (of: Kind, form: ReactNode) =>
    opened.includes(of) && (
      <div hidden={kind !== of} className="flex flex-1 flex-col">
        {form}
      </div>
    );

  return (
    <>
      <div className="grid gap-4 px-5 pt-5 aura:px-6">
        <SegmentSwitch label="Kind of alert" options={KINDS} value={kind} onChange={show} />
        {kind === "seller" && configured && (
          <Callout role="status">
            Your workspace has one seller activity alert. Add sellers and products to it here.
          </Callout>
        )}
      </div>
      {editor(
        "product",
        <AlertRuleForm
          inDrawer
          defaultAsin={asin}
          onDone={() => (isSellerDirty ? goOnWith("seller") : onDone())}
          onDirtyChange={setProductDirty}
        />,
      )}
      {editor(
        "seller",
        <SellerActivityAlertEditor
          prefill={{ asin }}
          onDone={() => (isProductDirty ? goOnWith("product") : onDone())}
          onDirtyChange={setSellerDirty}
        />,
      )}
    </>
  );
}
