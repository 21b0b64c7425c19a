import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontSettings } from "#core/api/records/seller-tracking.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
import { FieldNote, FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";

export function MonitoringBudgetForm({
  settings,
  canEdit,
}: {
  settings: StorefrontSettings;
  canEdit: boolean;
}) {
  const saved = String(settings.storefront_daily_tokens);
  const cap = settings.max_storefront_daily_tokens;
  const [typed, setTyped] = useState<string>();
  const text = typed ?? saved;

  const save = useWrite({
    send: (sent: string) => endpoints.putStorefrontSettings({ storefront_daily_tokens: Number(sent) }),
    stores: qk.storefrontSettings,
    refreshes: [qk.competitorsAll],
    fails: "Couldn't save",
    onSuccess({ clamped, storefront_daily_tokens }, sent) {
      setTyped((now) => (now === sent ? undefined : now));
      if (!clamped) toast.success("Monitoring budget saved");
      else
        toast.warning(
          `Saved as ${formatInteger(storefront_daily_tokens)} tokens a day: the most this workspace can use.`,
        );
    },
  });
  useTypedWork("the monitoring budget", text === saved ? undefined : text, setTyped);
  const canSave = text !== saved && !save.pending;

  function submit(event: FormEvent) {
    event.preventDefault();
    if (canSave) save.run(text);
  }

  return (
    <form onSubmit={submit}>
      <FormField label="Daily storefront monitoring budget (Keepa tokens)" htmlFor="sf-budget">
        <div className="flex items-center gap-2">
          <Input
            id="sf-budget"
            type="number"
            min={0}
            max={cap}
            aria-describedby="sf-budget-cap"
            className="w-36"
            disabled={!canEdit}
            value={text}
            onChange={(event) => setTyped(event.target.value)}
          />
          {canEdit && (
            <Button type="submit" loading={save.pending} disabled={!canSave}>
              Save budget
            </Button>
          )}
        </div>
        <FieldNote id="sf-budget-cap" hint={`Up to ${formatInteger(cap)} tokens a day for this workspace.`} />
      </FormField>
    </form>
  );
}
