/*
 * Builds the alerts page from a header, the rule list, a feed of fired rules, the seller activity
 * sheet and an editing drawer. useAlertsSheets holds what the sheet and the drawer show, and its
 * setters are handed down, so a button in the header, the list or the sheet changes the same
 * state. The drawer is mounted just while there is a target. The manual rule check keeps its own
 * request state and reports its result in a toast.
 */
import { Plus, RefreshCw } from "lucide-react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { AlertRuleList } from "../rule-list/alert-rule-list.tsx";
import { SellerActivityRuleRow } from "../seller-activity/seller-activity-rule-row.tsx";
import { SellerActivitySheet } from "../seller-activity/sheet/seller-activity-sheet.tsx";
import { useOfferWatch } from "../seller-activity/use-offer-watch.ts";
import { AlertsDrawer } from "./alerts-drawer.tsx";
import { createErrorToastOptions } from "./error-toast-options.ts";
import { summarizeAlertEvaluation } from "./evaluation-summary.ts";
import { FiredRecentlyFeed } from "./fired-recently-feed.tsx";
import { useAlertsSheets } from "./use-alerts-sheets.ts";

/**
 * The drawer's key is its target as JSON, so a switch from a new rule to a watchlist mounts a
 * fresh drawer instead of carrying over half-typed values. Opening an equal target again gives the
 * same key, and the drawer stays as it is.
 */
export function AlertsPage() {
  const { target, view, openDrawer, closeDrawer, showView, editSellerActivity } = useAlertsSheets();
  // While the offer watch loads, the panel body holds back its children that aren't busy, because
  // the leading seller activity row could still push them down.
  const { isConfigured, isLoading } = useOfferWatch();
  // An empty asin means that no product is chosen yet. The header, the list and the drawer share
  // this one handler.
  const openNewRule = () => openDrawer({ kind: "new", asin: "" });
  return (
    <>
      <PageHeader
        title="Alert rules"
        description="Conditions on products and sellers that notify you when they come true."
        about={
          <>
            Tell Zanquill what to watch for a product, and it notifies you when the condition becomes true. It
            checks your Amazon-account rules every few hours; Keepa rules run on Keepa's schedule. A seller
            activity alert tells you when chosen sellers start, stop or reprice offers on products you choose.
            To hear when a seller adds or removes products anywhere in their storefront,{" "}
            <TextLink href="/competitors">track the seller</TextLink>.
          </>
        }
        secondaryActions={<CheckRulesButton />}
        primaryAction={
          <Button type="button" variant="primary" onClick={openNewRule}>
            <Plus aria-hidden="true" />
            New rule
          </Button>
        }
      />
      <div className="grid grid-cols-1 items-start gap-5 xl:grid-cols-[minmax(0,1fr)_20rem]">
        <StickyColumn className="max-xl:static xl:order-last">
          <FiredRecentlyFeed />
        </StickyColumn>
        <Panel
          title="Your rules"
          description="Switch a rule off to pause it. Edit or duplicate opens the rule beside the list."
          flush
          // Hide the rules for a moment while content above them loads. Otherwise, the user would see them move.
          className="max-xl:has-[div[aria-busy=true]]:held-back"
          bodyClassName={isLoading ? "*:not-aria-busy:held-back" : undefined}
        >
          <AlertRuleList
            onCreate={openNewRule}
            hasLeading={isConfigured}
            leading={<SellerActivityRuleRow onEdit={editSellerActivity} onView={showView} />}
          />
        </Panel>
      </div>
      <SellerActivitySheet
        view={view}
        onView={showView}
        onClose={() => showView(null)}
        onEdit={editSellerActivity}
      />
      {target && (
        <AlertsDrawer
          key={JSON.stringify(target)}
          target={target}
          onCreate={openNewRule}
          onClose={closeDrawer}
        />
      )}
    </>
  );
}

function CheckRulesButton() {
  const check = useWrite({
    send: () => endpoints.evaluateAlerts(),
    invalidates: [qk.alertRules, qk.notifications],
    // A check that went through can still report trouble with single rules. In that case the toast
    // is a warning that joins the issues, so "A" and "B" read "A; B.".
    onSuccess(result) {
      const { title, issues, ok } = summarizeAlertEvaluation(result);
      if (ok) toast.success(title);
      else toast.warning(title, { description: `${issues.join("; ")}.` });
    },
    ...createErrorToastOptions("Couldn't check your rules"),
  });
  // The button is disabled while a check is pending, so a second click can't start another one.
  return (
    <Button
      type="button"
      variant="ghost"
      title="Checks your Amazon-account rules now instead of waiting for the next scheduled check (Keepa rules run on their own schedule)"
      loading={check.pending}
      disabled={check.pending}
      onClick={() => check.run()}
    >
      {!check.pending && <RefreshCw aria-hidden="true" />}
      {check.pending ? "Checking…" : "Check rules now"}
    </Button>
  );
}
