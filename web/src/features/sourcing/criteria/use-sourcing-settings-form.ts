import type { QueryKey } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type {
  SettingsScope,
  SheetsFormulaColumn,
  StoredSourcingSettings,
} from "#core/api/records/sourcing.ts";
import { sendEdit } from "#ui/form/read-then-write.ts";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { SOURCING_SETTINGS_SCHEMA, type SourcingSettingsFormValues } from "../criteria-schema.ts";
import { sourcingSettingsFromForm, sourcingSettingsToForm } from "../criteria-values.ts";

export type CriteriaForm = FormHandle<SourcingSettingsFormValues>;

export const SETTINGS_RECORDS: Record<
  SettingsScope,
  { queryKey: QueryKey; queryFn(): Promise<StoredSourcingSettings> }
> = {
  personal: { queryKey: qk.settings, queryFn: () => endpoints.getSourcingSettings() },
  workspace: { queryKey: qk.settingsWorkspace, queryFn: () => endpoints.getWorkspaceSourcingSettings() },
};

const SAVED = {
  solo: "Settings saved. New analyses use them right away.",
  workspace: "Workspace defaults saved. Members without their own settings use them right away.",
  personal: "Your settings saved. Your new analyses use them right away; other members aren't affected.",
};

export function useSourcingSettingsForm(
  settings: StoredSourcingSettings,
  scope: SettingsScope,
  solo: boolean,
): CriteriaForm {
  const [followed, setFollowed] = useState(settings);
  const form = useForm({
    unsaved: "your settings",
    record: scope,
    schema: SOURCING_SETTINGS_SCHEMA,
    defaults: useMemo(() => sourcingSettingsToForm(followed), [followed]),
    send: (values, unedited) =>
      sendEdit(
        "/settings/sourcing",
        {
          edited: sourcingSettingsFromForm(values),
          before: sourcingSettingsFromForm(unedited),
        },
        async () => sourcingSettingsFromForm(sourcingSettingsToForm(await SETTINGS_RECORDS[scope].queryFn())),
        (whole) => endpoints.putSourcingSettings(whole, scope),
        { idOf: ({ header }: SheetsFormulaColumn) => header },
      ),
    stores: SETTINGS_RECORDS[scope].queryKey,
    saved: sourcingSettingsToForm,
    // Without `exact`, this would also refetch two other queries whose keys start with this one.
    refreshes: [
      ...after.criteria,
      ...(scope === "workspace" ? [{ queryKey: qk.settings, exact: true }] : []),
    ],
    says: SAVED[solo ? "solo" : scope],
    fails: "Couldn't save the settings",
    onSuccess: (saved) => setFollowed(saved),
  });

  // Show settings that were changed elsewhere, unless the form has unsaved changes.
  const [seen, setSeen] = useState(settings);
  if (seen !== settings) {
    setSeen(settings);
    if (!form.isDirty && !form.saving) setFollowed(settings);
  }

  useUnsavedChanges(form.isDirty, "Buying criteria");
  return form;
}
