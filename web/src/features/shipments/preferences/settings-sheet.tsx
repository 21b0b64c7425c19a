/*
 * Shows a side sheet that edits two separate records: the workspace's shipment defaults and the
 * user's label settings. Each has its own query, form and write, so one can load or fail without
 * the other, while a single Save button submits whichever forms have changed. The forms start from
 * the first data that arrives and stay on it. Saving sends just the edits, combined with what is
 * stored. Closing with unsaved changes asks first.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import { useEffect, useRef, useState } from "react";
import { z } from "zod";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import { Button } from "#ui/controls/button.tsx";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { useForm } from "#ui/form/use-form.ts";
import { getEdits } from "#ui/form/values.ts";
import { findTabStops } from "#ui/keyboard/tab-stops.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { Section } from "#ui/page/section.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { defaultsSchema, toDefaultsRequest, toDefaultsValues } from "./defaults-form.ts";
import { DefaultsSections } from "./defaults-sections.tsx";
import { LabelPrinterFields, type LabelValues, toLabelValues } from "./label-printer-fields.tsx";
import {
  SAVE_DEFAULTS_OPTIONS,
  SAVE_LABEL_SETTINGS_OPTIONS,
  useLabelSettings,
  useShipmentDefaults,
} from "./use-shipment-settings.ts";

/**
 * Made once at module level, as it depends on nothing in the component. It pairs the read with the
 * write, so a save can start from the stored defaults.
 */
const updateDefaults = createPartialUpdate(
  "/shipments/defaults",
  shipmentsApi.defaults,
  shipmentsApi.saveDefaults,
);
const updateLabelSettings = createPartialUpdate(
  "/shipments/label-settings",
  shipmentsApi.labelSettings,
  shipmentsApi.saveLabelSettings,
);

/** The sheet is mounted each time it opens, so it always starts with the stored settings. */
export const ShipmentSettingsSheet = ({ open, onClose }: { open: boolean; onClose(): void }) =>
  open && <SettingsSheetContent onClose={onClose} />;

/** Returns the first response and ignores later ones, so that an open sheet doesn't change. */
function useInitialData<Data>({ data }: UseQueryResult<Data>): Data | undefined {
  // If the query already has cached data, the fields show on the first render.
  const [initialData, setInitialData] = useState(data);
  // Setting state during render makes React render again at once, before the children. The check
  // for undefined keeps this from looping and makes later responses have no effect.
  if (initialData === undefined && data !== undefined) setInitialData(data);
  return initialData;
}

/** The shipment defaults and the label printer settings are loaded and saved separately. */
function SettingsSheetContent({ onClose }: { onClose(): void }) {
  const { canDraft } = useShipmentRoles();
  const defaultsQuery = useShipmentDefaults();
  const labelsQuery = useLabelSettings();
  const storedDefaults = useInitialData(defaultsQuery);
  const storedLabels = useInitialData(labelsQuery);
  // Until the defaults arrive, `recordId` is undefined and the form holds the general fallbacks.
  // Once they arrive, the id and the stored values are given to the form together.
  const defaultsForm = useForm({
    unsavedName: "your shipment settings",
    recordId: storedDefaults && "drafts",
    schema: defaultsSchema,
    defaults: toDefaultsValues(storedDefaults),
    // Lays the user's edits over the stored defaults that `updateDefaults` hands in, not over the
    // copy the sheet opened with. If someone else changed the label owner meanwhile and this user
    // changed just the prep owner, both changes are kept.
    send: (values, initialValues) =>
      updateDefaults((stored) =>
        toDefaultsRequest({ ...toDefaultsValues(stored), ...getEdits(values, initialValues) }, stored),
      ),
    ...SAVE_DEFAULTS_OPTIONS,
  });
  const labelsForm = useForm({
    unsavedName: "your shipment settings",
    recordId: storedLabels && "labels",
    schema: z.custom<LabelValues>(),
    defaults: toLabelValues(storedLabels),
    // The label record needs no conversion, so the edits can be sent as they are.
    send: (values, initialValues) => updateLabelSettings(getEdits(values, initialValues)),
    ...SAVE_LABEL_SETTINGS_OPTIONS,
  });

  // Saving goes through this list, so a form without changes isn't submitted.
  const changedForms = [defaultsForm, labelsForm].filter((form) => form.isDirty);
  const hasChanges = changedForms.length > 0;
  const isSaving = defaultsForm.saving || labelsForm.saving;
  const [isConfirming, setConfirming] = useState(false);
  // Serves the Close button and the sheet's own ways to close. With unsaved changes it opens the
  // question, and `onClose` then runs only if the user confirms.
  const close = () => (hasChanges ? setConfirming(true) : onClose());
  useUnsavedChanges(hasChanges, "Shipment settings");

  // While the fields load, the first control is Close, and Enter would close the sheet.
  const sheet = useRef<HTMLDivElement>(null);
  // Looks at the defaults alone, because their fields come first in the sheet.
  const hasFields = storedDefaults !== undefined;
  // Completes what `onOpenAutoFocus` starts: the sheet itself holds the focus while loading, and
  // the first control takes it when the fields appear. If the user has moved the focus in the
  // meantime, it stays where it is.
  useEffect(() => {
    if (hasFields && document.activeElement === sheet.current) findTabStops(sheet.current!)[0]?.focus();
  }, [hasFields]);

  return (
    <Sheet open onOpenChange={close}>
      <SheetContent
        ref={sheet}
        size="sm"
        onOpenAutoFocus={(event) => {
          // With the fields already there, the default focus on the first control is right, so
          // nothing is prevented.
          if (hasFields) return;
          event.preventDefault();
          sheet.current?.focus();
        }}
      >
        <SheetHeader>
          <SheetTitle>Shipment settings</SheetTitle>
          <SheetDescription>
            Defaults for every new draft in this workspace, and your own label printer. Your ship-from address
            is your business address; it is sent to Amazon with each plan.
          </SheetDescription>
        </SheetHeader>
        <SheetBody className="gap-6">
          {storedDefaults ? (
            <DefaultsSections form={defaultsForm} disabled={!canDraft} />
          ) : (
            <SettingsLoadNotice part="defaults" query={defaultsQuery} />
          )}
          <Section size="sm" title="Your label printer" divider>
            {storedLabels ? (
              <LabelPrinterFields form={labelsForm} />
            ) : (
              <SettingsLoadNotice part="labels" query={labelsQuery} />
            )}
          </Section>
        </SheetBody>
        <SheetFooter className="items-center">
          <span role="status" className="mr-auto text-ink-3 text-label">
            {hasChanges && "Unsaved changes"}
          </span>
          <Button onClick={close}>Close</Button>
          <Button
            variant="primary"
            loading={isSaving}
            disabled={!hasChanges || isSaving || !canDraft}
            onClick={() => Promise.all(changedForms.map((form) => form.submit()))}
          >
            Save settings
          </Button>
        </SheetFooter>
        {isConfirming && (
          <StepConfirmDialog
            danger
            title="Discard your changes to the shipment settings?"
            confirmLabel="Discard changes"
            onConfirm={onClose}
            onClose={() => setConfirming(false)}
          >
            You haven't saved what you changed here.
          </StepConfirmDialog>
        )}
      </SheetContent>
    </Sheet>
  );
}

/**
 * The texts are keyed by part, and the `part` prop takes its type from these keys.
 */
const SETTINGS_PARTS = {
  defaults: {
    name: "your shipment defaults",
    unchangedNote: "Nothing here was changed or saved: the stored defaults stay as they are.",
  },
  labels: { name: "your label printer settings", unchangedNote: "Nothing here was changed or saved." },
};

/**
 * Stands in for the fields of one part until its data has arrived.
 */
function SettingsLoadNotice({ part, query }: { part: keyof typeof SETTINGS_PARTS; query: UseQueryResult }) {
  const { name, unchangedNote } = SETTINGS_PARTS[part];
  // The error count stays above zero during a retry, whereas the query's status goes back to
  // pending when there is no data. Using the count keeps the message and its Retry button in
  // place, with the button showing the progress.
  const hasFailed = query.errorUpdateCount > 0;
  if (!hasFailed) {
    return (
      <p role="status" className="flex items-center gap-2 text-ink-2">
        <Spinner />
        Loading {name}
      </p>
    );
  }
  return (
    <Callout variant="down" className="gap-2">
      Couldn't load {name}. {unchangedNote}
      <Button
        size="sm"
        loading={query.isFetching}
        disabled={query.isFetching}
        onClick={() => query.refetch()}
      >
        Retry
      </Button>
    </Callout>
  );
}
