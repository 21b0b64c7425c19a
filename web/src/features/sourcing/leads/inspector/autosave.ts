/** Saves a lead's form while the user edits it. Unedited fields are updated when the service returns new values. */
import { isAbortError } from "#core/api/api-error.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { isTemporaryError, RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import type { UnsentEdits } from "#core/session/unsent.ts";
import { getLeadKey } from "../lead.ts";
import {
  getDifferentFields,
  isValidField,
  LEAD_FIELDS,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
} from "./lead-form-values.ts";
import {
  addUnsentEdits,
  discardUnsentEdits,
  getUnsentEdits,
  getUnsentFields,
  type sendEdits,
} from "./unsent-edits.ts";

const AUTOSAVE_WAIT_MS = 400;

export type AutosaveStatus = "idle" | "saving" | "saved" | "invalid" | "error";

interface AutosaveOptions {
  getValues(): LeadFormValues;
  /** Updates a field without counting this as an edit. */
  setField(name: LeadField, values: LeadFormValues): void;
  editStore: UnsentEdits;
  send(): ReturnType<typeof sendEdits>;
  onStatusChange(status: AutosaveStatus): void;
}

export function createAutosave(
  lead: PlaneLead,
  { getValues, setField, editStore, send, onStatusChange }: AutosaveOptions,
) {
  const key = getLeadKey(lead);
  /** The values before the user's edits. */
  let initialValues = leadFormDefaults(lead);
  let status: AutosaveStatus = "idle";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = false;

  function setStatus(next: AutosaveStatus) {
    status = next;
    onStatusChange(next);
  }

  const getEditedFields = () => getDifferentFields(initialValues, getValues());

  function scheduleFlush(delay: number) {
    clearTimeout(timer);
    timer = setTimeout(flush, delay);
  }

  function applySavedValues(savedValues: LeadFormValues) {
    const editedFields = getEditedFields();
    const differentFields = getDifferentFields(savedValues, getValues());
    for (const name of LEAD_FIELDS) {
      if (editedFields.includes(name) && differentFields.includes(name)) continue;
      initialValues = { ...initialValues, [name]: savedValues[name] };
      if (differentFields.includes(name)) setField(name, savedValues);
    }
  }

  async function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    const currentValues = getValues();
    // Also send a field that was changed back. An earlier save without a response may have stored the other value.
    const fields = new Set([...getEditedFields(), ...getUnsentFields(getUnsentEdits(editStore, key))]);
    const validFields = [...fields].filter((name) => isValidField(currentValues, name));
    const outcome = validFields.length < fields.size ? "invalid" : "saved";
    if (validFields.length === 0) {
      const wasNeverEdited = fields.size === 0 && status === "idle";
      if (!wasNeverEdited) setStatus(outcome);
      return;
    }

    addUnsentEdits(
      editStore,
      lead,
      Object.fromEntries(validFields.map((name) => [name, currentValues[name]])),
      initialValues,
    );
    setStatus("saving");
    try {
      const result = await send();
      if (result) {
        initialValues = { ...initialValues, ...result.sentValues };
        applySavedValues(leadFormDefaults(result.savedLead));
      }
      const hasNewEdits = getUnsentEdits(editStore, key) !== undefined;
      setStatus(hasNewEdits ? "saving" : outcome);
    } catch (error) {
      if (isAbortError(error)) return;
      setStatus("error");
      if (isOpen && isTemporaryError(error)) scheduleFlush(RETRY_INTERVAL_MS);
    }
  }

  function flushPending() {
    if (timer !== undefined) void flush();
  }

  return {
    scheduleSave: () => scheduleFlush(AUTOSAVE_WAIT_MS),
    hasEdits: () => getEditedFields().length > 0,
    applySavedValues,
    flush,
    flushPending,
    /**
     * Call this when the form opens, and the returned function when it closes. If edits are still unsaved when the form
     * has closed, `useSendUnsentLeadEdits` sends them.
     */
    open() {
      isOpen = true;
      return () => {
        isOpen = false;
        flushPending();
      };
    },
    /** Discards unsaved edits after the lead was deleted. */
    discardEdits() {
      clearTimeout(timer);
      timer = undefined;
      discardUnsentEdits(editStore, key);
    },
  };
}
