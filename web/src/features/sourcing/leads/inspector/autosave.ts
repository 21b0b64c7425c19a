/** Saves a lead's form while the user edits it. Unedited fields are updated when the service returns new values. */
import { isAbort } from "#core/api/api-error.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS, mayPass } from "#core/page/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { leadKey } from "../lead.ts";
import { forgetEdits, keepEdits, keptEdits, type sendEdits, typedFields } from "./kept-edits.ts";
import {
  differingFields,
  isValidField,
  LEAD_FIELDS,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
} from "./lead-form-values.ts";

const AUTOSAVE_WAIT_MS = 400;

export type AutosaveStatus = "idle" | "saving" | "saved" | "invalid" | "error";

interface Surroundings {
  values(): LeadFormValues;
  /** Updates a field without counting this as an edit. */
  show(name: LeadField, values: LeadFormValues): void;
  unsent: Unsent;
  send(): ReturnType<typeof sendEdits>;
  onStatus(status: AutosaveStatus): void;
}

export function createAutosave(lead: PlaneLead, { values, show, unsent, send, onStatus }: Surroundings) {
  const key = leadKey(lead);
  /** The values before the user's edits. */
  let begun = leadFormDefaults(lead);
  let status: AutosaveStatus = "idle";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = false;

  function setStatus(next: AutosaveStatus) {
    status = next;
    onStatus(next);
  }

  const editedFields = () => differingFields(begun, values());

  function flushIn(delay: number) {
    clearTimeout(timer);
    timer = setTimeout(flush, delay);
  }

  function follow(next: LeadFormValues) {
    const edited = editedFields();
    const differing = differingFields(next, values());
    for (const name of LEAD_FIELDS) {
      if (edited.includes(name) && differing.includes(name)) continue;
      begun = { ...begun, [name]: next[name] };
      if (differing.includes(name)) show(name, next);
    }
  }

  async function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    const typed = values();
    // Also send a field that was changed back. An earlier save without a response may have stored the other value.
    const fields = new Set([...editedFields(), ...typedFields(keptEdits(unsent, key))]);
    const valid = [...fields].filter((name) => isValidField(typed, name));
    const outcome = valid.length < fields.size ? "invalid" : "saved";
    if (valid.length === 0) return setStatus(outcome === "saved" && status === "idle" ? "idle" : outcome);

    keepEdits(unsent, lead, Object.fromEntries(valid.map((name) => [name, typed[name]])), begun);
    setStatus("saving");
    try {
      const save = await send();
      if (save) {
        begun = { ...begun, ...save.typed };
        follow(leadFormDefaults(save.saved));
      }
      setStatus(keptEdits(unsent, key) ? "saving" : outcome);
    } catch (error) {
      if (isAbort(error)) return;
      setStatus("error");
      if (isOpen && mayPass(error)) flushIn(ASK_AGAIN_MS);
    }
  }

  const flushPending = () => timer !== undefined && void flush();

  return {
    edited: () => flushIn(AUTOSAVE_WAIT_MS),
    hasEdits: () => editedFields().length > 0,
    follow,
    flush,
    flushPending,
    /**
     * Call this when the form opens, and the returned function when it closes. If edits are still unsaved when the form
     * has closed, `useUnsentLeadEdits` sends them.
     */
    open() {
      isOpen = true;
      return () => {
        isOpen = false;
        flushPending();
      };
    },
    /** Discards unsaved edits after the lead was deleted. */
    forget() {
      clearTimeout(timer);
      timer = undefined;
      forgetEdits(unsent, key);
    },
  };
}
