import type { UseQueryResult } from "@tanstack/react-query";
import { useState } from "react";
import { z } from "zod";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import { Button } from "#ui/controls/button.tsx";
import { sendWhole } from "#ui/form/read-then-write.ts";
import { useForm } from "#ui/form/use-form.ts";
import { editsOf } from "#ui/form/values.ts";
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
import { defaultsBody, defaultsSchema, defaultsValues } from "./defaults-form.ts";
import { DefaultsSections } from "./defaults-sections.tsx";
import { LabelPrinterFields, type LabelValues, labelValues } from "./label-printer-fields.tsx";
import {
  SAVES_DEFAULTS,
  SAVES_LABEL_SETTINGS,
  useLabelSettings,
  useShipmentDefaults,
} from "./use-shipment-settings.ts";

const changeDefaults = sendWhole("/shipments/defaults", shipmentsApi.defaults, shipmentsApi.saveDefaults);
const changeLabels = sendWhole(
  "/shipments/label-settings",
  shipmentsApi.labelSettings,
  shipmentsApi.saveLabelSettings,
);

/** The sheet is mounted each time it opens, so it always starts with the stored settings. */
export const ShipmentSettingsSheet = ({ open, onClose }: { open: boolean; onClose(): void }) =>
  open && <OpenSheet onClose={onClose} />;

/** Returns the first response and ignores later ones, so that an open sheet doesn't change. */
function useFirstAnswer<Answer>({ data }: UseQueryResult<Answer>): Answer | undefined {
  const [first, setFirst] = useState(data);
  if (first === undefined && data !== undefined) setFirst(data);
  return first;
}

/** The shipment defaults and the label printer settings are loaded and saved separately. */
function OpenSheet({ onClose }: { onClose(): void }) {
  const { canDraft } = useShipmentRoles();
  const defaultsQuery = useShipmentDefaults();
  const labelsQuery = useLabelSettings();
  const storedDefaults = useFirstAnswer(defaultsQuery);
  const storedLabels = useFirstAnswer(labelsQuery);
  const defaults = useForm({
    unsaved: "your shipment settings",
    record: storedDefaults && "drafts",
    schema: defaultsSchema,
    defaults: defaultsValues(storedDefaults),
    send: (values, unedited) =>
      changeDefaults((stored) =>
        defaultsBody({ ...defaultsValues(stored), ...editsOf(values, unedited) }, stored),
      ),
    ...SAVES_DEFAULTS,
  });
  const labels = useForm({
    unsaved: "your shipment settings",
    record: storedLabels && "labels",
    schema: z.custom<LabelValues>(),
    defaults: labelValues(storedLabels),
    send: (values, unedited) => changeLabels(editsOf(values, unedited)),
    ...SAVES_LABEL_SETTINGS,
  });

  const changed = [defaults, labels].filter((half) => half.isDirty);
  const isChanged = changed.length > 0;
  const isSaving = defaults.saving || labels.saving;
  const [isAsking, setAsking] = useState(false);
  const close = () => (isChanged ? setAsking(true) : onClose());
  useUnsavedChanges(isChanged, "Shipment settings");

  return (
    <Sheet open onOpenChange={close}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>Shipment settings</SheetTitle>
          <SheetDescription>
            Defaults for every new draft in this workspace, and your own label printer. Your ship-from address
            is your business address; it is sent to Amazon with each plan.
          </SheetDescription>
        </SheetHeader>
        <SheetBody className="gap-6">
          {storedDefaults ? (
            <DefaultsSections form={defaults} disabled={!canDraft} />
          ) : (
            <SettingsLoadNotice part="defaults" query={defaultsQuery} />
          )}
          <Section size="sm" title="Your label printer" divider>
            {storedLabels ? (
              <LabelPrinterFields form={labels} />
            ) : (
              <SettingsLoadNotice part="labels" query={labelsQuery} />
            )}
          </Section>
        </SheetBody>
        <SheetFooter className="items-center">
          <span role="status" className="mr-auto text-ink-3 text-label">
            {isChanged && "Unsaved changes"}
          </span>
          <Button onClick={close}>Close</Button>
          <Button
            variant="primary"
            loading={isSaving}
            disabled={!isChanged || isSaving || !canDraft}
            onClick={() => Promise.all(changed.map((half) => half.submit()))}
          >
            Save settings
          </Button>
        </SheetFooter>
        {isAsking && (
          <StepConfirmDialog
            danger
            title="Discard your changes to the shipment settings?"
            confirmLabel="Discard changes"
            onConfirm={onClose}
            onClose={() => setAsking(false)}
          >
            You haven't saved what you changed here.
          </StepConfirmDialog>
        )}
      </SheetContent>
    </Sheet>
  );
}

const HALVES = {
  defaults: {
    name: "your shipment defaults",
    untouched: "Nothing here was changed or saved: the stored defaults stay as they are.",
  },
  labels: { name: "your label printer settings", untouched: "Nothing here was changed or saved." },
};

function SettingsLoadNotice({ part, query }: { part: keyof typeof HALVES; query: UseQueryResult }) {
  const { name, untouched } = HALVES[part];
  if (query.errorUpdateCount === 0) {
    return (
      <p role="status" className="flex items-center gap-2 text-ink-2">
        <Spinner />
        Loading {name}
      </p>
    );
  }
  return (
    <Callout variant="down" className="gap-2">
      Couldn't load {name}. {untouched}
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
