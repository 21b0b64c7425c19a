import { newIdempotencyKey } from "#core/api/idempotency.ts";
import type { ShipmentPlan, WireBox } from "#core/api/records/shipments.ts";
import { createStore } from "#core/session/store.ts";
import { isSame } from "#ui/form/values.ts";
import { asSent, type Boxes, boxesFromServer, boxesToWire, sameBoxList } from "../box.ts";
import { followBoxes } from "./follow-boxes.ts";
import { mergeBoxes, ofItems } from "./merge-boxes.ts";

export type BoxSaveStatus = "saved" | "unsaved" | "saving" | "failed" | "conflict";

interface BoxAutosaveState {
  boxes: Boxes;
  status: BoxSaveStatus;
  error: string | null;
  /** What the next save is based on. */
  revision: number;
  /** The boxes of that revision, where they are known. They have the keys of those on screen. */
  base: Boxes | null;
  /** The service's, as a conflict reported it. */
  conflictRevision: number | null;
  /** The save that is under way or got no answer. It may have arrived. */
  sent: Attempt | null;
}

type SavedBoxes = Pick<ShipmentPlan, "boxes_revision"> &
  Partial<Pick<ShipmentPlan, "items">> & { boxes: readonly WireBox[] };

export interface BoxSave {
  boxes: WireBox[];
  revision: number;
  key: string;
  /** It was sent before, so its answer may tell how things stood then. */
  isRepeat: boolean;
}

/** Boxes that the service may not have, and the save on which they follow. */
export interface KeptBoxes {
  boxes: WireBox[];
  boxes_revision: number;
  /** The boxes of that revision, where they are known. */
  base: WireBox[] | null;
  sent: Omit<BoxSave, "isRepeat"> | null;
}

export type BoxSaveResult = { plan: SavedBoxes } | BoxSaveFailure;

export type BoxSaveFailure =
  /** With the plan as it is now, if that could be read. */
  | { error: string; failure: "conflict"; revision: number | null; now?: SavedBoxes }
  /** A lost save got no answer, and may have arrived all the same. */
  | { error: string; failure: "refused" | "lost" };

/** Calls back after a time, unless the returned function is called first. */
export type Schedule = (callback: () => void, ms: number) => () => void;

const afterTimeout: Schedule = (callback, ms) => {
  const timer = setTimeout(callback, ms);
  return () => clearTimeout(timer);
};

const PAUSE_MS = 700;

/** A save, and how many edits it holds. */
type Attempt = Omit<BoxSave, "boxes"> & { boxes: Boxes; edits: number };

/** The numbers that boxes had, and those that they have now. */
export type NewNumbers = Record<"from" | "to", number[]>;

interface Surroundings {
  schedule?: Schedule;
  /** Told when a colleague's boxes give others new numbers: the old ones may be written on the cartons. */
  onMoved?(numbers: NewNumbers): void;
}

/**
 * The boxes of one open plan. They are saved whole, a pause after the last edit, one save at a time. What a colleague
 * has saved meanwhile is merged in, unless both have changed the same box.
 */
export class BoxAutosave {
  readonly #state;
  readonly #save;
  readonly #schedule;
  readonly #onMoved;
  #edits = 0;
  #acknowledged = 0;
  #inFlight: Promise<void> | null = null;
  #cancelPause = () => {};

  /** `save` never rejects. */
  constructor(
    plan: SavedBoxes,
    save: (save: BoxSave) => Promise<BoxSaveResult>,
    { schedule = afterTimeout, onMoved = () => {} }: Surroundings = {},
  ) {
    this.#state = createStore(stateOf(plan));
    this.#save = save;
    this.#schedule = schedule;
    this.#onMoved = onMoved;
  }

  readonly get = (): BoxAutosaveState => this.#state.get();
  readonly subscribe = (listener: () => void) => this.#state.subscribe(listener);

  edit(boxes: Boxes): void {
    this.#edits++;
    if (this.get().status === "conflict") {
      this.#set({ boxes });
      return;
    }
    this.#set({ boxes, status: this.#inFlight ? "saving" : "unsaved", error: null });
    this.#cancelPause();
    this.#cancelPause = this.#schedule(() => this.#run(), PAUSE_MS);
  }

  /** Saves now what waits. A failure or a conflict is answered as it stands. */
  async flush(): Promise<BoxAutosaveState> {
    this.#cancelPause();
    if (this.get().status === "unsaved") this.#run();
    while (this.#inFlight) await this.#inFlight;
    return this.get();
  }

  retry(): void {
    if (this.get().status === "failed") this.#run();
  }

  /** Takes the boxes of a plan that arrived, unless it is older or there is unsaved work. */
  serverPlan(plan: SavedBoxes): void {
    const { status, revision, boxes } = this.get();
    const arrived = stateOf(plan, boxes);
    if (status !== "saved" || arrived.revision < revision) return;
    // A measure that is half typed comes back blank, and must stay as it is.
    if (arrived.revision > revision || !sameBoxList(asSent(boxes), arrived.boxes)) this.#show(arrived);
  }

  shows(boxes: readonly WireBox[]): boolean {
    return sameBoxList(boxesFromServer(boxes), this.get().boxes);
  }

  /** Takes up boxes that an earlier visit left unsaved. */
  resume({ sent, ...kept }: KeptBoxes): void {
    if (this.get().status !== "saved" || this.shows(kept.boxes)) return;
    const shown = this.get().boxes;
    const base = kept.base ? followBoxes(shown, kept.base) : null;
    const { boxes, revision } = stateOf(kept, base ?? shown);
    this.edit(boxes);
    const attempt = sent && {
      ...sent,
      boxes: followBoxes(boxes, sent.boxes),
      isRepeat: true,
      edits: this.#edits,
    };
    this.#set({ revision, base, sent: attempt ?? null });
    // What was typed after that save follows as one of its own.
    if (sent && !isSame(sent.boxes, kept.boxes)) this.#edits++;
    void this.flush();
  }

  discard(plan: SavedBoxes): void {
    this.#cancelPause();
    this.#acknowledged = this.#edits;
    this.#set(stateOf(plan, this.get().boxes));
  }

  /** After a conflict: saves these boxes over the service's. */
  overwrite(): void {
    const { status, conflictRevision, revision } = this.get();
    if (status !== "conflict") return;
    this.#set({
      revision: conflictRevision ?? revision,
      status: "unsaved",
      base: null,
      conflictRevision: null,
      error: null,
    });
    this.#run();
  }

  #set(changes: Partial<BoxAutosaveState>): void {
    this.#state.set({ ...this.get(), ...changes });
  }

  #show(changes: Partial<BoxAutosaveState> & { boxes: Boxes }): void {
    const before = this.get().boxes;
    this.#set(changes);
    const numbers = newNumbers(before, changes.boxes);
    if (numbers.from.length > 0) this.#onMoved(numbers);
  }

  get #isAllAcknowledged(): boolean {
    return this.#acknowledged >= this.#edits;
  }

  #run(): void {
    const { status, boxes, revision } = this.get();
    if (this.#inFlight || status === "conflict" || this.#isAllAcknowledged) return;
    // A lost save goes first and unchanged: if it did arrive, any other would be a conflict with it.
    const attempt = this.get().sent ?? {
      boxes,
      revision,
      key: newIdempotencyKey(),
      isRepeat: false,
      edits: this.#edits,
    };
    this.#inFlight = this.#save({ ...attempt, boxes: boxesToWire(attempt.boxes) }).then((result) => {
      this.#inFlight = null;
      this.#settle(attempt, result);
      if (this.get().status === "unsaved") this.#run();
    });
    this.#set({ status: "saving", error: null, sent: attempt });
  }

  #settle(attempt: Attempt, result: BoxSaveResult): void {
    const isDiscarded = attempt.edits <= this.#acknowledged;
    const isLost = "failure" in result && result.failure === "lost" && !isDiscarded;
    this.#set({ sent: isLost ? { ...attempt, isRepeat: true } : null });
    if ("plan" in result) {
      this.#acknowledged = Math.max(this.#acknowledged, attempt.edits);
      const { revision, boxes: base } = stateOf(result.plan, attempt.boxes);
      if (revision >= this.get().revision) this.#set({ revision, base });
      this.#set({ status: this.#isAllAcknowledged ? "saved" : "unsaved" });
    } else if (isDiscarded) {
      this.#set({ status: this.#isAllAcknowledged ? "saved" : "unsaved" });
    } else if (result.failure === "conflict") {
      // A repeated save had not arrived before either, or its key would have brought the answer of then.
      if (result.now && this.#merge(result.now)) return;
      const conflictRevision = result.now?.boxes_revision ?? result.revision;
      this.#set({ status: "conflict", error: result.error, conflictRevision });
    } else {
      this.#set({ status: "failed", error: result.error });
    }
  }

  /** With the boxes on screen as they are at this moment, and shown before anything more is saved. */
  #merge(plan: SavedBoxes): boolean {
    const { base, boxes } = this.get();
    if (!base) return false;
    const ofPlan = (list: Boxes) => (plan.items ? ofItems(list, plan.items) : list);
    const known = ofPlan(base);
    const { boxes: saved, revision } = stateOf(plan, known);
    const merged = mergeBoxes(known, ofPlan(boxes), saved);
    if (!merged) return false;
    this.#show({ boxes: merged, revision, base: saved, status: "unsaved" });
    return true;
  }
}

function newNumbers(before: Boxes, after: Boxes): NewNumbers {
  const places = new Map(after.map(({ key }, place) => [key, place]));
  const moved = before.flatMap(({ key }, place) => {
    const now = places.get(key) ?? place;
    return now === place ? [] : [{ from: place + 1, to: now + 1 }];
  });
  return { from: moved.map(({ from }) => from), to: moved.map(({ to }) => to) };
}

function stateOf(plan: SavedBoxes, known: Boxes = []): BoxAutosaveState {
  const boxes = followBoxes(known, plan.boxes);
  return {
    boxes,
    status: "saved",
    error: null,
    revision: plan.boxes_revision ?? 0,
    base: boxes,
    conflictRevision: null,
    sent: null,
  };
}
