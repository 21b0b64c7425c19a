/*
 * Shows the seller activity alert as a row in the list of alert rules, with its status, a summary
 * and its actions. The alert's data and the user's permissions decide what is displayed and which
 * actions are offered. Pausing and enabling go through one write hook, whether started from the
 * switch or the menu. Deleting first opens a confirmation dialog, and editing and viewing are left
 * to the parent through callbacks.
 */
import { Activity, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import type { SellerActivityView } from "#features/seller-tracking/links.ts";
import { formatCount } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { formatAlertChannels } from "../alert-rule-texts.ts";
import { RuleRow } from "../rule-list/rule-row.tsx";
import {
  useDeleteSellerActivityAlert,
  useOfferWatch,
  useOfferWatchPermissions,
  useSetSellerActivityEnabled,
} from "./use-offer-watch.ts";
import {
  DEFAULT_NOTIFICATIONS_PER_DAY,
  formatOrigins,
  offerWatchChannels,
  sellerActivitySummary,
  SELLER_ACTIVITY_TITLE as TITLE,
} from "./vocabulary.ts";

/**
 * The row doesn't navigate itself; the parent decides how the editor and the activity views open.
 */
interface SellerActivityRuleRowProps {
  onEdit: () => void;
  /**
   * Called with "new" by the view action and with "products" by the link in the note about
   * unconfirmed products.
   */
  onView: (view: SellerActivityView) => void;
}

export function SellerActivityRuleRow({ onEdit, onView }: SellerActivityRuleRowProps) {
  // The sellers in the alert are used twice: their number goes into the summary, and the list
  // itself is what a confirmed deletion passes on.
  const { data, inAlert: alertSellers, isConfigured } = useOfferWatch();
  // Deleting needs canEdit, while pausing needs canConfigure. A user with only the first sees a
  // disabled switch with an explanation and no pause entry in the menu.
  const { canEdit, canConfigure } = useOfferWatchPermissions();
  const toggle = useSetSellerActivityEnabled();
  // The dialog's confirm handler catches a rejected deletion, so the promise that the dialog
  // receives resolves either way.
  const removal = useDeleteSellerActivityAlert();
  const [isDeleting, setDeleting] = useState(false);
  // Renders nothing until the data is there and an alert is set up. The hooks have to stay above
  // this line, because React needs them called in the same order on each render.
  if (!data || !isConfigured) return null;

  const { status, settings } = data;
  // A missing setting counts as paused.
  const enabled = settings.enabled === true;
  const { scope, events } = sellerActivitySummary(alertSellers.length, status.monitored_asins, settings);
  // These products wait for confirmation and aren't checked yet. The note about them gives way to
  // the service's own reason, so at most one of the two messages shows.
  const unconfirmedProducts = data.products.filter(({ amazon_authorized }) => !amazon_authorized);
  // This action and the next one are shared by the menu and the icon buttons. The buttons add a
  // name that includes the alert's title, because an icon alone has no text.
  const viewAction = { label: "View activity", onSelect: () => onView("new") };
  const editAction = { label: "Edit alert", onSelect: onEdit };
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
              Checked <RelativeTime timestamp={status.last_check.started_at} />
            </>
          ) : (
            "Not checked yet"
          )
        }
        actions={{
          menu: [
            editAction,
            viewAction,
            canConfigure && {
              label: enabled ? "Pause alert" : "Enable alert",
              // The menu entry has no new state handed to it as the switch does, so it inverts the
              // one being displayed.
              onSelect: () => toggle.run(!enabled),
            },
          ],
          buttons: [
            { ...viewAction, name: `View activity for ${TITLE}`, icon: Activity, iconOnly: true },
            { ...editAction, name: `Edit rule ${TITLE}`, icon: Pencil, iconOnly: true },
            canEdit && {
              label: "Delete",
              name: `Delete rule ${TITLE}`,
              icon: Trash2,
              iconOnly: true,
              // Only opens the dialog; nothing is deleted until the user confirms there.
              onSelect: () => setDeleting(true),
            },
          ],
        }}
      >
        <p>
          <span className={enabled ? "font-medium text-ink" : "font-medium"}>{scope}</span>
          {` · ${events} · ${formatAlertChannels(offerWatchChannels(settings))} · up to ${settings.max_notifications_per_day ?? DEFAULT_NOTIFICATIONS_PER_DAY} a day`}
        </p>
        {status.reason && (
          <p role="status" className="text-warning">
            {status.reason}
          </p>
        )}
        {!status.reason && unconfirmedProducts.length > 0 && (
          <p>
            Not checked until confirmed: {formatCount(unconfirmedProducts.length, "product")} (
            {formatOrigins(unconfirmedProducts.flatMap(({ origins }) => origins)).toLowerCase()}).{" "}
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
          onConfirm={() => removal.runAsync(alertSellers).catch(() => {})}
          onClose={closeDialog}
        />
      )}
    </>
  );
}
