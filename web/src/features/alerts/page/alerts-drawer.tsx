import { useState } from "react";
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
  /** Turns the drawer into a new alert. */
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

function AlertKindSwitch({ asin, wiring }: { asin: string; wiring: EditorWiring }) {
  const [kind, setKind] = useState<(typeof KINDS)[number]["value"]>("product");
  const { configured } = useOfferWatch();
  return (
    <>
      <div className="grid gap-4 px-5 pt-5 aura:px-6">
        <SegmentSwitch
          label="Kind of alert"
          options={KINDS}
          value={kind}
          onChange={(next) => {
            if (next !== kind) wiring.onDirtyChange(false);
            setKind(next);
          }}
        />
        {kind === "seller" && configured && (
          <Callout role="status">
            Your workspace has one seller activity alert. Add sellers and products to it here.
          </Callout>
        )}
      </div>
      {kind === "product" ? (
        <AlertRuleForm inDrawer defaultAsin={asin} {...wiring} />
      ) : (
        <SellerActivityAlertEditor prefill={{ asin }} {...wiring} />
      )}
    </>
  );
}
