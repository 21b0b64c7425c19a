import { Activity, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import type { SellerActivityView } from "#features/seller-tracking/links.ts";
import { countOf } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { alertChannelsText } from "../alert-rule-texts.ts";
import { RuleRow } from "../rule-list/rule-row.tsx";
import {
  useDeleteSellerActivityAlert,
  useOfferWatch,
  useOfferWatchRights,
  useSetSellerActivityEnabled,
} from "./use-offer-watch.ts";
import {
  offerWatchChannels,
  originsText,
  sellerActivitySummary,
  SELLER_ACTIVITY_TITLE as TITLE,
  USUAL_NOTIFICATIONS_PER_DAY,
} from "./vocabulary.ts";

interface SellerActivityRuleRowProps {
  onEdit: () => void;
  onView: (view: SellerActivityView) => void;
}

export function SellerActivityRuleRow({ onEdit, onView }: SellerActivityRuleRowProps) {
  const { data, inAlert, configured } = useOfferWatch();
  const { canEdit, canConfigure } = useOfferWatchRights();
  const toggle = useSetSellerActivityEnabled();
  const removal = useDeleteSellerActivityAlert();
  const [isDeleting, setDeleting] = useState(false);
  if (!data || !configured) return null;

  const { status, settings } = data;
  const enabled = settings.enabled === true;
  const { scope, events } = sellerActivitySummary(inAlert.length, status.monitored_asins, settings);
  const unconfirmed = data.products.filter(({ amazon_authorized }) => !amazon_authorized);
  const view = { label: "View activity", onSelect: () => onView("new") };
  const edit = { label: "Edit alert", onSelect: onEdit };
  const closeDialog = () => setDeleting(false);
  return (
    <>
      <RuleRow
        testId="seller-activity-rule"
        name={TITLE}
        enabled={enabled}
        toggle={{
          onCheckedChange: (next) => toggle.run(next),
          disabled: !canConfigure || toggle.pending,
          title: canConfigure ? undefined : "Only owners and admins can pause this alert",
        }}
        editTitle="Edit this alert"
        onEdit={onEdit}
        result={
          status.last_check ? (
            <>
              Checked <RelativeTime at={status.last_check.started_at} />
            </>
          ) : (
            "Not checked yet"
          )
        }
        actions={{
          menu: [
            edit,
            view,
            canConfigure && {
              label: enabled ? "Pause alert" : "Enable alert",
              onSelect: () => toggle.run(!enabled),
            },
          ],
          buttons: [
            { ...view, name: `View activity for ${TITLE}`, icon: Activity, iconOnly: true },
            { ...edit, name: `Edit rule ${TITLE}`, icon: Pencil, iconOnly: true },
            canEdit && {
              label: "Delete",
              name: `Delete rule ${TITLE}`,
              icon: Trash2,
              iconOnly: true,
              onSelect: () => setDeleting(true),
            },
          ],
        }}
      >
        <p>
          <span className={enabled ? "font-medium text-ink" : "font-medium"}>{scope}</span>
          {` · ${events} · ${alertChannelsText(offerWatchChannels(settings))} · up to ${settings.max_notifications_per_day ?? USUAL_NOTIFICATIONS_PER_DAY} a day`}
        </p>
        {status.reason && (
          <p role="status" className="text-warning">
            {status.reason}
          </p>
        )}
        {!status.reason && unconfirmed.length > 0 && (
          <p>
            Not checked until confirmed: {countOf(unconfirmed.length, "product")} (
            {originsText(unconfirmed.flatMap(({ origins }) => origins)).toLowerCase()}).{" "}
            <button type="button" className={TEXT_LINK} onClick={() => onView("products")}>
              Watched products
            </button>
          </p>
        )}
      </RuleRow>
      {isDeleting && (
        <ConfirmDialog
          title="Delete the seller activity alert?"
          description="Its sellers stop being checked and you won't be notified about them. Their offer history, the products you added and your settings are kept, so creating the alert again picks up where it left off. Past notifications stay in your inbox."
          onConfirm={() => removal.runAsync(inAlert).catch(() => {})}
          onClose={closeDialog}
        />
      )}
    </>
  );
}
