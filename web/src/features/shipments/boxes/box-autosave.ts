import { newIdempotencyKey } from "#core/api/idempotency.ts";
import type { BoxData, ShipmentPlan } from "#core/api/records/shipments.ts";
import { createStore } from "#core/page/store.ts";
import { isSame } from "#ui/form/values.ts";
import { type Boxes, boxesFromServer, boxesToWire, sameBoxList, toStoredBoxes } from "../box.ts";
import { assignBoxKeys } from "./assign-box-keys.ts";
import { keepPlannedProducts, mergeBoxes } from "./merge-boxes.ts";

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
  unconfirmedSave: SaveAttempt | null;
}

type PlanWithBoxes = Pick<ShipmentPlan, "boxes_revision"> &
  Partial<Pick<ShipmentPlan, "items">> & { boxes: readonly BoxData[] };

export interface BoxSave {
  boxes: BoxData[];
  revision: number;
  key: string;
  /** Whether this save is a retry. If so, the service repeats its first response, which may be outdated. */
  isRepeat: boolean;
}

/**
 * Boxes that may not have reached the service. If a save got no response, it's in `sent` and has to be resent
 * first.
 */
export interface UnsentBoxes {
  boxes: BoxData[];
  boxes_revision: number;
  /** The service's boxes at `boxes_revision`, if known. */
  base: BoxData[] | null;
  sent: Omit<BoxSave, "isRepeat"> | null;
}

export type BoxSaveResult = { plan: PlanWithBoxes } | BoxSaveFailure;

export type BoxSaveFailure =
  /** `currentPlan` is the current plan, if it could be fetched. */
  | { error: string; failure: "conflict"; revision: number | null; currentPlan?: PlanWithBoxes }
  /** A lost save got no response, but may have reached the service. */
  | { error: string; failure: "refused" | "lost" };

/** Runs the callback after a delay. The returned function cancels it. */
export type Schedule = (callback: () => void, ms: number) => () => void;

const scheduleTimeout: Schedule = (callback, ms) => {
  const timer = setTimeout(callback, ms);
  return () => clearTimeout(timer);
};

const SAVE_DELAY_MS = 700;

/** A save, and how many edits had been made when it started. */
type SaveAttempt = Omit<BoxSave, "boxes"> & { boxes: Boxes; editCount: number };

/** The old and new numbers of boxes that have moved. */
export type MovedBoxNumbers = Record<"from" | "to", number[]>;

interface AutosaveOptions {
  schedule?: Schedule;
  /** Called when a colleague's changes renumber boxes. The old numbers may already be written on the cartons. */
  onMoved?(numbers: MovedBoxNumbers): void;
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
  #editCount = 0;
  #settledEditCount = 0;
  #currentSave: Promise<void> | null = null;
  #cancelScheduledSave = () => {};

  /** `save` must return failures instead of rejecting. */
  constructor(
    plan: PlanWithBoxes,
    save: (save: BoxSave) => Promise<BoxSaveResult>,
    { schedule = scheduleTimeout, onMoved = () => {} }: AutosaveOptions = {},
  ) {
    this.#state = createStore(createState(plan));
    this.#save = save;
    this.#schedule = schedule;
    this.#onMoved = onMoved;
  }

  readonly get = (): BoxAutosaveState => this.#state.get();
  readonly subscribe = (listener: () => void) => this.#state.subscribe(listener);

  edit(boxes: Boxes): void {
    this.#editCount++;
    if (this.get().status === "conflict") {
      this.#set({ boxes });
      return;
    }
    this.#set({ boxes, status: this.#currentSave ? "saving" : "unsaved", error: null });
    this.#cancelScheduledSave();
    this.#cancelScheduledSave = this.#schedule(() => this.#startSave(), SAVE_DELAY_MS);
  }

  /** Saves pending edits now. Returns the resulting state, even after a failure or conflict. */
  async flush(): Promise<BoxAutosaveState> {
    this.#cancelScheduledSave();
    if (this.get().status === "unsaved") this.#startSave();
    while (this.#currentSave) await this.#currentSave;
    return this.get();
  }

  retry(): void {
    if (this.get().status === "failed") this.#startSave();
  }

  /** Shows the boxes of a fetched plan, unless it is outdated or there are unsaved edits. */
  serverPlan(plan: PlanWithBoxes): void {
    const { status, revision, boxes } = this.get();
    const serverState = createState(plan, boxes);
    if (status !== "saved" || serverState.revision < revision) return;
    // The service returns half-typed measurements as blank. Keep them as typed.
    if (serverState.revision > revision || !sameBoxList(toStoredBoxes(boxes), serverState.boxes))
      this.#replaceBoxes(serverState);
  }

  hasSameBoxes(boxes: readonly BoxData[]): boolean {
    return sameBoxList(boxesFromServer(boxes), this.get().boxes);
  }

  /** Restores and saves boxes that an earlier visit left unsaved. */
  resume({ sent, ...unsentBoxes }: UnsentBoxes): void {
    if (this.get().status !== "saved" || this.hasSameBoxes(unsentBoxes.boxes)) return;
    const currentBoxes = this.get().boxes;
    const base = unsentBoxes.base ? assignBoxKeys(currentBoxes, unsentBoxes.base) : null;
    const { boxes, revision } = createState(unsentBoxes, base ?? currentBoxes);
    this.edit(boxes);
    const attempt = sent && {
      ...sent,
      boxes: assignBoxKeys(boxes, sent.boxes),
      isRepeat: true,
      editCount: this.#editCount,
    };
    this.#set({ revision, base, unconfirmedSave: attempt ?? null });
    // If there were edits after the lost save, mark them as unsaved, so that they are saved too.
    if (sent && !isSame(sent.boxes, unsentBoxes.boxes)) this.#editCount++;
    void this.flush();
  }

  discard(plan: PlanWithBoxes): void {
    this.#cancelScheduledSave();
    this.#settledEditCount = this.#editCount;
    this.#set(createState(plan, this.get().boxes));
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
    this.#startSave();
  }

  #set(changes: Partial<BoxAutosaveState>): void {
    this.#state.set({ ...this.get(), ...changes });
  }

  #replaceBoxes(changes: Partial<BoxAutosaveState> & { boxes: Boxes }): void {
    const previousBoxes = this.get().boxes;
    this.#set(changes);
    const numbers = getMovedBoxNumbers(previousBoxes, changes.boxes);
    if (numbers.from.length > 0) this.#onMoved(numbers);
  }

  get #areAllEditsSettled(): boolean {
    return this.#settledEditCount >= this.#editCount;
  }

  #startSave(): void {
    const { status, boxes, revision } = this.get();
    if (this.#currentSave || status === "conflict" || this.#areAllEditsSettled) return;
    // Resend a lost save first, unchanged. If it did reach the service, any other save would conflict with it.
    const attempt = this.get().unconfirmedSave ?? {
      boxes,
      revision,
      key: newIdempotencyKey(),
      isRepeat: false,
      editCount: this.#editCount,
    };
    this.#currentSave = this.#save({ ...attempt, boxes: boxesToWire(attempt.boxes) }).then((result) => {
      this.#currentSave = null;
      this.#handleSaveResult(attempt, result);
      if (this.get().status === "unsaved") this.#startSave();
    });
    this.#set({ status: "saving", error: null, unconfirmedSave: attempt });
  }

  #handleSaveResult(attempt: SaveAttempt, result: BoxSaveResult): void {
    const isDiscarded = attempt.editCount <= this.#settledEditCount;
    const isLost = "failure" in result && result.failure === "lost" && !isDiscarded;
    this.#set({ unconfirmedSave: isLost ? { ...attempt, isRepeat: true } : null });
    if ("plan" in result) {
      this.#settledEditCount = Math.max(this.#settledEditCount, attempt.editCount);
      const { revision, boxes: base } = createState(result.plan, attempt.boxes);
      if (revision >= this.get().revision) this.#set({ revision, base });
      this.#set({ status: this.#areAllEditsSettled ? "saved" : "unsaved" });
    } else if (isDiscarded) {
      this.#set({ status: this.#areAllEditsSettled ? "saved" : "unsaved" });
    } else if (result.failure === "conflict") {
      // Another save must have caused this conflict. If an earlier attempt of this save had succeeded, the service
      // would have repeated its first response.
      if (result.currentPlan && this.#merge(result.currentPlan)) return;
      const conflictRevision = result.currentPlan?.boxes_revision ?? result.revision;
      this.#set({ status: "conflict", error: result.error, conflictRevision });
    } else {
      this.#set({ status: "failed", error: result.error });
    }
  }

  /** Merges a colleague's boxes with those on screen. Returns false if they conflict. */
  #merge(plan: PlanWithBoxes): boolean {
    const { base, boxes } = this.get();
    if (!base) return false;
    const keepPlanned = (list: Boxes) => (plan.items ? keepPlannedProducts(list, plan.items) : list);
    const mergeBase = keepPlanned(base);
    const { boxes: serverBoxes, revision } = createState(plan, mergeBase);
    const merged = mergeBoxes(mergeBase, keepPlanned(boxes), serverBoxes);
    if (!merged) return false;
    this.#replaceBoxes({ boxes: merged, revision, base: serverBoxes, status: "unsaved" });
    return true;
  }
}

function getMovedBoxNumbers(previousBoxes: Boxes, currentBoxes: Boxes): MovedBoxNumbers {
  const indexByKey = new Map(currentBoxes.map(({ key }, index) => [key, index]));
  const moves = previousBoxes.flatMap(({ key }, index) => {
    const newIndex = indexByKey.get(key) ?? index;
    return newIndex === index ? [] : [{ from: index + 1, to: newIndex + 1 }];
  });
  return { from: moves.map(({ from }) => from), to: moves.map(({ to }) => to) };
}

function createState(plan: PlanWithBoxes, knownBoxes: Boxes = []): BoxAutosaveState {
  const boxes = assignBoxKeys(knownBoxes, plan.boxes);
  return {
    boxes,
    status: "saved",
    error: null,
    revision: plan.boxes_revision ?? 0,
    base: boxes,
    conflictRevision: null,
    unconfirmedSave: null,
  };
}
