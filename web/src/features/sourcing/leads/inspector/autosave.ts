/**
 * Keeps one lead's form and the service in step. A field that was edited is the person's until the service has it;
 * every other field follows the service. So a save never carries a value that nobody typed.
 */
import { isAbort } from "#core/api/api-error.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS, mayPass } from "#core/session/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { copyOf } from "#ui/form/values.ts";
import { hasTag } from "../../tags/tag-names.ts";
import { isGone, leadKey } from "../lead.ts";
import {
  giveUp,
  hasDueEdits,
  insistOn,
  keptFields,
  leadInForm,
  overtakenFields,
  storeEdits,
} from "./kept-edits.ts";
import {
  checkLeadPatch,
  differingFields,
  LEAD_FIELDS,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
} from "./lead-form-values.ts";
import { queueLeadTask } from "./lead-queue.ts";
import { type LeadService, sendEdits } from "./send-edits.ts";

const AUTOSAVE_WAIT_MS = 400;

type AutosaveStatus = "idle" | "saving" | "saved" | "invalid" | "overtaken" | "deleted" | "error";

export interface AutosaveState {
  status: AutosaveStatus;
  /** The fields whose edits wait for the person's choice. */
  overtaken: LeadField[];
}

interface Surroundings {
  /** The newest record of the lead that the page has. */
  baseline(): PlaneLead;
  values(): LeadFormValues;
  /** Writes a field without that being an edit. */
  show(name: LeadField, values: LeadFormValues): void;
  /** Rejects once the failure has been told. */
  service: LeadService;
  unsent: Unsent;
  onState(state: AutosaveState): void;
}

export function createAutosave({ baseline, values, show, service, unsent, onState }: Surroundings) {
  /** The fields that the service may not have yet, each with the number of its latest edit. */
  const unsaved = new Map<LeadField, number>();
  /** The tags that those edits added or removed. All others may come and go elsewhere meanwhile. */
  const editedTags: string[] = [];
  /** Until then nobody is taken to have changed the lead since the last answer. */
  let freshUntil = 0;
  /** A page that goes hears no answer: its edits go out onto the lead as it was last read. */
  const pageGoes = new Promise((resolve) => addEventListener("pagehide", resolve, { once: true }));
  let shownTags = leadFormDefaults(baseline()).tags;
  let edits = 0;
  let status: AutosaveStatus = "idle";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = false;

  function setStatus(next: AutosaveStatus) {
    status = next;
    onState({ status, overtaken: overtakenFields(unsent, baseline()) });
  }

  function edited(name: LeadField) {
    unsaved.set(name, ++edits);
    const { tags } = values();
    editedTags.push(...[...tags, ...shownTags].filter((tag) => hasTag(tags, tag) !== hasTag(shownTags, tag)));
    shownTags = tags;
    clearTimeout(timer);
    timer = setTimeout(flush, AUTOSAVE_WAIT_MS);
  }

  function follow() {
    const lead = baseline();
    const untouched = LEAD_FIELDS.filter((name) => !unsaved.has(name));
    for (const name of differingFields(lead, values(), untouched)) show(name, leadFormDefaults(lead));
    shownTags = values().tags;
  }

  function cancel() {
    clearTimeout(timer);
    timer = undefined;
  }

  function flush(): Promise<void> {
    cancel();
    if (status === "deleted") return Promise.resolve();
    const flushed = new Map(unsaved);
    const typed = copyOf(values());
    typed.tags = withTagEdits(leadFormDefaults(baseline()).tags, typed.tags, editedTags);
    const { invalid } = checkLeadPatch(typed, [...flushed.keys()]);
    const valid = [...flushed.keys()].filter((name) => !invalid.includes(name));
    storeEdits(unsent, baseline(), typed, valid);
    /** What waits no more was sent, or a later choice in the table has taken its place. */
    function release() {
      const waiting = keptFields(unsent, baseline());
      for (const name of valid)
        if (unsaved.get(name) === flushed.get(name) && !waiting.includes(name)) unsaved.delete(name);
    }

    return queueLeadTask(leadKey(baseline()), async () => {
      const isDue = hasDueEdits(unsent, baseline());
      if (isDue) setStatus("saving");
      try {
        if (isDue && !(await readAfresh())) return;
        if (!(await sendEdits(unsent, baseline(), service))) return;
        if (isDue) freshUntil = Date.now() + ASK_AGAIN_MS;
      } catch (error) {
        freshUntil = 0;
        if (isAbort(error)) return;
        if (isGone(error)) giveUp(unsent, baseline());
        else if (mayPass(error)) {
          release();
          if (isOpen) timer ??= setTimeout(flush, ASK_AGAIN_MS);
        }
        return setStatus(isGone(error) ? "deleted" : "error");
      }
      release();
      const overtaken = overtakenFields(unsent, baseline());
      if (!unsaved.has("tags")) editedTags.length = 0;
      follow();
      if (invalid.length > 0) setStatus("invalid");
      else if (overtaken.length > 0) setStatus("overtaken");
      else if (status !== "idle") setStatus("saved");
    });
  }

  /** Answers false in a workspace that was left. */
  const readAfresh = async () =>
    Date.now() <= freshUntil || Boolean(await Promise.race([service.read(), pageGoes]));

  /** A save that failed gets another try. */
  function flushPending() {
    if (timer !== undefined || status === "error") void flush();
  }

  return {
    edited,
    follow,
    flush,
    flushPending,
    isAllSaved: () => unsaved.size === 0,
    /** Saves the person's edit over what somebody else has made of the field meanwhile. */
    keepMine(name: LeadField) {
      insistOn(unsent, baseline(), [name]);
      void flush();
    },
    /** Gives the person's edit up for that. */
    takeTheirs(name: LeadField) {
      giveUp(unsent, baseline(), [name]);
      unsaved.delete(name);
      follow();
      void flush();
    },
    /** For as long as the form is in sight. What it leaves unsaved is sent by `sendKeptEdits`. */
    open() {
      isOpen = true;
      leadInForm.set(leadKey(baseline()));
      return () => {
        isOpen = false;
        leadInForm.set(null);
        flushPending();
      };
    },
    /** For a lead that is gone. */
    forget() {
      cancel();
      unsaved.clear();
    },
  };
}

/** The stored tags, with the edited ones as the form has them. */
const withTagEdits = (stored: string[], typed: string[], edited: string[]) => [
  ...stored.filter((tag) => !hasTag(edited, tag) || hasTag(typed, tag)),
  ...typed.filter((tag) => hasTag(edited, tag) && !hasTag(stored, tag)),
];
