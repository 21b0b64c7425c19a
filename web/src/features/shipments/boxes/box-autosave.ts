import { newIdempotencyKey } from "#core/api/idempotency.ts";
import type { ShipmentPlan, WireBox } from "#core/api/records/shipments.ts";
import { createStore } from "#core/page/store.ts";
import { isSame } from "#ui/form/values.ts";
import { asSent, type Boxes, boxesFromServer, boxesToWire, sameBoxList } from "../box.ts";
import { followBoxes } from "./follow-boxes.ts";
import { mergeBoxes, ofItems } from "./merge-boxes.ts";

export type BoxSaveStatus = "saved" | "unsaved" | "saving" | "failed" | "conflict";

interface BoxAutosaveState {
  boxes: Boxes;
  status: BoxSaveStatus;
  error: string | null;
  /** The revision that the next save is based on. */
  revision: number;
  /** The service's boxes at `revision`, if known. They have the same keys as the boxes on screen. */
  base: Boxes | null;
  /** The service's revision, as reported by a conflict. */
  conflictRevision: number | null;
  /** The save that is in progress or got no response. It may have reached the service. */
  sent: Attempt | null;
}

type SavedBoxes = Pick<ShipmentPlan, "boxes_revision"> &
  Partial<Pick<ShipmentPlan, "items">> & { boxes: readonly WireBox[] };

export interface BoxSave {
  boxes: WireBox[];
  revision: number;
  key: string;
  /** Whether this save is a retry. If so, the service repeats its first response, which may be outdated. */
  isRepeat: boolean;
}

/**
 * Boxes that may not have reached the service. If a save got no response, it's in `sent` and has to be resent first.
 */
export interface KeptBoxes {
  boxes: WireBox[];
  boxes_revision: number;
  /** The service's boxes at `boxes_revision`, if known. */
  base: WireBox[] | null;
  sent: Omit<BoxSave, "isRepeat"> | null;
}

export type BoxSaveResult = { plan: SavedBoxes } | BoxSaveFailure;

export type BoxSaveFailure =
  /** `now` is the current plan, if it could be fetched. */
  | { error: string; failure: "conflict"; revision: number | null; now?: SavedBoxes }
  /** A lost save got no response, but may have reached the service. */
  | { error: string; failure: "refused" | "lost" };

/** Runs the callback after a delay. The returned function cancels it. */
export type Schedule = (callback: () => void, ms: number) => () => void;

const afterTimeout: Schedule = (callback, ms) => {
  const timer = setTimeout(callback, ms);
  return () => clearTimeout(timer);
};

const PAUSE_MS = 700;

/** A save, and how many edits had been made when it started. */
type Attempt = Omit<BoxSave, "boxes"> & { boxes: Boxes; edits: number };

/** The old and new numbers of boxes that have moved. */
export type NewNumbers = Record<"from" | "to", number[]>;

interface Surroundings {
  schedule?: Schedule;
  /** Called when a colleague's changes renumber boxes. The old numbers may already be written on the cartons. */
  onMoved?(numbers: NewNumbers): void;
}

/**
 * Holds the boxes of an open plan, and saves them shortly after the last edit. Each save contains all boxes, and only
 * one runs at a time. A colleague's changes are merged in, unless they conflict.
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

  /** `save` must return failures instead of rejecting. */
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

  /** Saves pending edits now. Returns the resulting state, even after a failure or conflict. */
  async flush(): Promise<BoxAutosaveState> {
    this.#cancelPause();
    if (this.get().status === "unsaved") this.#run();
    while (this.#inFlight) await this.#inFlight;
    return this.get();
  }

  retry(): void {
    if (this.get().status === "failed") this.#run();
  }

  /** Shows the boxes of a fetched plan, unless it is outdated or there are unsaved edits. */
  serverPlan(plan: SavedBoxes): void {
    const { status, revision, boxes } = this.get();
    const arrived = stateOf(plan, boxes);
    if (status !== "saved" || arrived.revision < revision) return;
    // The service returns half-typed measurements as blank. Keep them as typed.
    if (arrived.revision > revision || !sameBoxList(asSent(boxes), arrived.boxes)) this.#show(arrived);
  }

  shows(boxes: readonly WireBox[]): boolean {
    return sameBoxList(boxesFromServer(boxes), this.get().boxes);
  }

  /** Restores and saves boxes that an earlier visit left unsaved. */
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
    // If there were edits after the lost save, mark them as unsaved, so that they are saved too.
    if (sent && !isSame(sent.boxes, kept.boxes)) this.#edits++;
    void this.flush();
  }

  discard(plan: SavedBoxes): void {
    this.#cancelPause();
    this.#acknowledged = this.#edits;
    this.#set(stateOf(plan, this.get().boxes));
  }

  /** Resolves a conflict by replacing the service's boxes with those on screen. */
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
    // Resend a lost save first, unchanged. If it did reach the service, any other save would conflict with it.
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
      // Another save must have caused this conflict. If an earlier attempt of this save had succeeded, the service
      // would have repeated its first response.
      if (result.now && this.#merge(result.now)) return;
      const conflictRevision = result.now?.boxes_revision ?? result.revision;
      this.#set({ status: "conflict", error: result.error, conflictRevision });
    } else {
      this.#set({ status: "failed", error: result.error });
    }
  }

  /** Merges a colleague's boxes with those on screen. Returns false if they conflict. */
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
