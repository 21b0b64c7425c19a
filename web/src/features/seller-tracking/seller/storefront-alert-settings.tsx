import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { Button } from "#ui/controls/button.tsx";
import { sendWhole } from "#ui/form/read-then-write.ts";
import { isSame } from "#ui/form/values.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { OfSeller } from "../parts/seller-parts.tsx";
import { unlessRefused } from "../prefs/refused-prefs.ts";
import { StorefrontPrefsForm } from "../prefs/storefront-prefs-form.tsx";
import { useChangedPrefs } from "../prefs/use-changed-prefs.ts";
import { STOREFRONT_PREF_DEFAULTS } from "../storefront-prefs.ts";

const UNSAVED = "this seller's alert settings";

export function StorefrontAlertSettings({ seller }: OfSeller) {
  const canEdit = useCanEdit();
  const { value, onChange, touched } = useChangedPrefs(seller.id, seller.prefs, UNSAVED);
  useLeaveGuard(!isSame(value, { ...STOREFRONT_PREF_DEFAULTS, ...seller.prefs }), UNSAVED);
  const save = useWrite({
    send: sendWhole(
      seller.id,
      async (): Promise<StorefrontPrefs> => ({
        ...STOREFRONT_PREF_DEFAULTS,
        ...(await endpoints.trackedSeller(seller.id)).seller.prefs,
      }),
      (prefs) => endpoints.updateTrackedSeller(seller.id, { prefs }),
    ),
    refreshes: [qk.competitorsAll],
    says: "Alert settings saved",
    fails: unlessRefused("Couldn't save"),
  });
  return (
    <Panel
      title="Storefront alert settings"
      description="These settings apply to this seller's storefront monitoring. Alerts on their offers on products you choose are a seller activity alert on the Alerts page."
      bodyClassName="mt-2 grid gap-4"
    >
      <StorefrontPrefsForm
        idPrefix="seller-prefs"
        value={value}
        onChange={onChange}
        failure={save.error}
        disabled={!canEdit}
      />
      {canEdit && (
        <Button
          variant="primary"
          className="justify-self-end"
          loading={save.pending}
          disabled={save.pending}
          onClick={() => save.run(touched)}
        >
          Save alert settings
        </Button>
      )}
    </Panel>
  );
}
