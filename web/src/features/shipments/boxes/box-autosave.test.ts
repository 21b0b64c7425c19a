/*
 * Tests how edits to boxes are saved, resent after a lost response, and merged with another
 * person's changes. The smaller tests use a store whose pause and responses are triggered by hand,
 * so each step can be checked in order. The larger ones connect two stores to one simulated plan
 * that refuses outdated revisions, and then check that no units were lost or moved to another box.
 */
import { expect, test } from "vitest";
import type { BoxData } from "#core/api/records/shipments.ts";
import { createRandom } from "#service/kernel/random.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { type Boxes, boxesFromServer, boxesToWire, newBoxKey, unitsBySku } from "../box.ts";
import { assignBoxKeys } from "./assign-box-keys.ts";
import { BoxAutosave, type BoxSave, type BoxSaveResult } from "./box-autosave.ts";
import { addBoxesLike, setUnitsOnBoxes } from "./box-edits.ts";
import { mergeBoxes } from "./merge-boxes.ts";

/**
 * The boxes have no sizes or units of measure. `toSizeInput` fills these in as blank text, "IN"
 * and "LB" when the store loads the plan.
 */
const createPlan = (boxes_revision: number, weight: string | null = "1") => ({
  boxes_revision,
  boxes: [{ weight, contents: {} }],
});

/**
 * Opens a store at revision 5 with one box. A save stays in progress until `respond` ends it, and
 * the pause after an edit lasts until `endPause` is called. Only the latest scheduled callback is
 * kept, and it stays available after it has run.
 */
function openStore() {
  const saves: (BoxSave & { end(result: BoxSaveResult): void })[] = [];
  let scheduledCallback: (() => void) | null = null;
  const store = new BoxAutosave(createPlan(5), (save) => new Promise((end) => saves.push({ ...save, end })), {
    schedule(callback) {
      scheduledCallback = callback;
      return () => {
        scheduledCallback = null;
      };
    },
  });
  return {
    store,
    saves,
    typeWeight: (weight: string) => store.edit(store.get().boxes.map((box) => ({ ...box, weight }))),
    endPause: () => scheduledCallback?.(),
    getSentSaves: () => saves.map(({ boxes, revision }) => `${boxes[0]?.weight} on ${revision}`),
    getShownState: () => `${store.get().boxes[0]?.weight} ${store.get().status}`,
    async respond(result: BoxSaveResult) {
      saves.at(-1)!.end(result);
      // Lets the store handle the result before the test goes on. If edits are waiting, their save
      // has then started too and is the last one in `saves`.
      await Promise.resolve();
    },
  };
}

test("saves quick edits together, and saves edits made during a save right after it", async () => {
  const { store, typeWeight, endPause, respond, getSentSaves, getShownState } = openStore();
  typeWeight("2");
  typeWeight("23");
  expect([getSentSaves(), getShownState()]).toEqual([[], "23 unsaved"]);
  endPause();
  typeWeight("4");
  typeWeight("45");
  // A save is running, so this starts no second one. It waits for the running save and then for
  // the one that follows with "45".
  const flushed = store.flush();
  expect([getSentSaves(), getShownState()]).toEqual([["23 on 5"], "45 saving"]);
  await respond({ plan: createPlan(6) });
  await respond({ plan: createPlan(7) });
  // "4" was never sent, because the follow-up save takes the boxes as they are when it starts.
  // It's based on revision 6, which the first response returned.
  expect(getSentSaves()).toEqual(["23 on 5", "45 on 6"]);
  expect(await flushed).toMatchObject({ status: "saved", revision: 7 });
});

test("resends a lost save unchanged, then saves later edits", async () => {
  const { store, saves, typeWeight, endPause, respond, getSentSaves, getShownState } = openStore();
  typeWeight("2");
  endPause();
  await respond({ error: "No answer", failure: "lost" });
  // Flushing doesn't resend a failed save. That takes a retry or another edit.
  expect(await store.flush()).toMatchObject({ status: "failed", error: "No answer" });
  typeWeight("3");
  // The new edit is still waiting here: the lost save with "2" goes out again first, with its old
  // key and revision.
  endPause();
  await respond({ error: "No answer", failure: "lost" });
  store.retry();
  await respond({ plan: createPlan(6) });
  await respond({ plan: createPlan(7) });
  expect([getSentSaves(), getShownState()]).toEqual([["2 on 5", "2 on 5", "2 on 5", "3 on 6"], "3 saved"]);
  expect(saves.map(({ key }) => key === saves[0]?.key)).toEqual([true, true, true, false]);
});

test("resends an interrupted save first, then saves later edits on top of it", async () => {
  const { store, respond, saves, getSentSaves, getShownState } = openStore();
  const createWireBoxes = (weight: string) => [{ ...boxesToWire(store.get().boxes)[0]!, weight }];
  // The interrupted save held "2", and the boxes were changed to "3" afterwards. Both are
  // restored, but only "3" is shown.
  const cutOff = { boxes: createWireBoxes("2"), revision: 4, key: "first" };
  store.resume({ boxes: createWireBoxes("3"), boxes_revision: 4, base: null, sent: cutOff });
  await respond({ error: "No answer", failure: "lost" });
  expect([saves.length, getShownState()]).toEqual([1, "3 failed"]);
  store.retry();
  await respond({ plan: createPlan(5) });
  await respond({ plan: createPlan(6) });
  expect([getSentSaves(), getShownState()]).toEqual([["2 on 4", "2 on 4", "3 on 5"], "3 saved"]);
  expect(saves.map(({ key }) => key === "first")).toEqual([true, true, false]);
});

test("saves an edit after its usual pause if the previous save was refused", async () => {
  const { typeWeight, endPause, respond, getSentSaves } = openStore();
  typeWeight("2");
  endPause();
  typeWeight("3");
  // A refused save isn't kept for resending, so the next save gets the latest boxes. It doesn't
  // start at once, because only the status "unsaved" triggers a follow-up save.
  await respond({ error: "No", failure: "refused" });
  endPause();
  expect(getSentSaves()).toEqual(["2 on 5", "3 on 5"]);
});

test("saves nothing during a conflict until the user chooses to overwrite", async () => {
  const { store, typeWeight, endPause, respond, getSentSaves, getShownState } = openStore();
  typeWeight("2");
  endPause();
  await respond({ error: "Changed", failure: "conflict", revision: 7 });
  typeWeight("3");
  // An edit during a conflict schedules nothing, so this runs the first edit's callback again. The
  // store must ignore it, as well as the retry and the fetched plan below.
  endPause();
  store.retry();
  store.serverPlan(createPlan(7));
  expect([getSentSaves(), getShownState()]).toEqual([["2 on 5"], "3 conflict"]);
  // The save is now based on revision 7, which the conflict reported, so it replaces the service's
  // boxes.
  store.overwrite();
  expect(getSentSaves().at(-1)).toBe("3 on 7");
});

const createBoxes = (weights: string) =>
  boxesFromServer(weights.split(" ").map((weight) => ({ weight, contents: {} })));

/** Creates boxes with these weights, and reuses the keys of `base` by position. */
const createEditedBoxes = (base: Boxes, weights: string) =>
  weights
    .split(" ")
    .map((weight, place) => ({ ...createBoxes(weight)[0]!, key: base[place]?.key ?? newBoxKey() }));

// The columns are the weights on screen, the weights on the service and the merged weights, all
// starting from "1 2 3". Null means that the two sides conflict.
test.each([
  ["each changes a different box", "9 2 3", "1 2 7", "9 2 7"],
  ["both change the same box", "9 2 3", "7 2 3", null],
  ["both make the same change", "9 2 3", "9 2 3", "9 2 3"],
  ["both remove the last box", "1 2", "1 2", null],
  ["one removes what the other changes", "1 2", "1 2 7", null],
  ["one removes the last, the other changes the first", "1 2", "7 2 3", "7 2"],
  ["one has a half-typed weight", "1 2kg 3", "7 2 3", "7 2kg 3"],
  ["both add boxes", "1 2 3 4", "1 2 3 7 8", "1 2 3 7 8 4"],
  ["one removes the last, the other adds", "1 2 3 4", "1 2", "1 2 4"],
  ["one copies the first, the other changes the last", "1 2 9", "1 1 1 2 3", "1 1 1 2 9"],
  ["one removes the first, the other changes the last", "1 2 9", "2 3", "2 9"],
])("merges two people's boxes if possible: %s", (_, typed, saved, expected) => {
  const base = createBoxes("1 2 3");
  // The saved boxes lose their keys on the way to the service, so they are matched again. For "2
  // 3", removing box 1 costs 1, while changing two boxes and removing the third costs 3, so the
  // boxes weighing 2 and 3 keep their keys.
  const merged = mergeBoxes(
    base,
    createEditedBoxes(base, typed),
    assignBoxKeys(base, boxesToWire(createBoxes(saved))),
  );
  expect(merged?.map(({ weight }) => weight).join(" ") ?? null).toBe(expected);
});

test("doesn't merge a weight in pounds with a colleague's switch to kilograms", () => {
  const base = createBoxes("1");
  const chosen = base.map((box) => ({ ...box, weight_unit: "KG" }));
  // Taking one change from each side would turn 9 pounds into 9 kilograms.
  expect(mergeBoxes(base, createEditedBoxes(base, "9"), chosen)).toBeNull();
});

/** Simulates a plan on the service and the people who pack it. */
function createSharedPlan(boxes: BoxData[]) {
  let plan = { boxes_revision: 1, boxes };
  return {
    getPlan: () => plan,
    createPacker: () =>
      new BoxAutosave(plan, async ({ boxes, revision }) => {
        // Waiting before the revision check lets two saves overlap, so the second one can find
        // that the plan has changed.
        await Promise.resolve();
        if (revision !== plan.boxes_revision)
          return { error: "Changed", failure: "conflict", revision: plan.boxes_revision, currentPlan: plan };
        plan = { boxes_revision: revision + 1, boxes };
        return { plan };
      }),
  };
}

/**
 * Because all boxes are alike, their contents can't show which is which at first. Matching has to
 * rely on their order.
 */
const createIdenticalBoxes = (count: number): BoxData[] =>
  Array.from({ length: count }, () => ({ ...boxesToWire(createBoxes("1"))[0]!, contents: { A: 1 } }));

test("keeps every unit in its box when two people pack 40 boxes together", async () => {
  const { getPlan, createPacker } = createSharedPlan(createIdenticalBoxes(40));
  const [ann, ben] = [createPacker(), createPacker()];
  const pack = (store: BoxAutosave, place: number, contents: Record<string, number>) =>
    store.edit(store.get().boxes.map((box, index) => (index === place ? { ...box, contents } : box)));
  const add = (store: BoxAutosave, contents: Record<string, number>) =>
    store.edit([...store.get().boxes, { ...store.get().boxes[0]!, key: newBoxKey(), contents }]);

  // Ann fills boxes from the front and Ben from the back, so after 20 rounds they have covered all
  // 40 without sharing one.
  for (let place = 0; place < 20; place++) {
    pack(ann, place, { A: place + 1 });
    pack(ben, 39 - place, { B: place + 1 });
    if (place % 8 === 0) add(ann, { C: place + 1 });
    if (place % 6 === 0) add(ben, { D: place + 1 });
    // Ben skips every third round, starting with the first. His edits then pile up and have to be
    // merged with several of Ann's saves.
    await Promise.all([ann.flush(), place % 3 && ben.flush()]);
  }
  await ben.flush();
  const packed = getPlan().boxes.map(({ contents }) => Object.entries(contents).join());
  expect(packed.slice(0, 40)).toEqual([
    ...Array.from({ length: 20 }, (_, place) => `A,${place + 1}`),
    ...Array.from({ length: 20 }, (_, place) => `B,${20 - place}`),
  ]);
  // Ann adds boxes in rounds 0, 8 and 16, and Ben in rounds 0, 6, 12 and 18. Their order depends
  // on whose save came first, so they are sorted, as text: "C,17" comes before "C,9".
  expect(packed.slice(40).toSorted()).toEqual(["C,1", "C,17", "C,9", "D,1", "D,13", "D,19", "D,7"]);
});

test("loses no units and rarely reports a conflict when two people also copy and remove boxes", async () => {
  const random = createRandom("packers");
  const countAllUnits = (boxes: readonly BoxData[]) =>
    sumBy([...unitsBySku(boxes).values()], (units) => units);
  let conflicts = 0;
  for (let session = 0; session < 500; session++) {
    const { getPlan, createPacker } = createSharedPlan(createIdenticalBoxes(random.int(4, 12)));
    let expected = countAllUnits(getPlan().boxes);
    const packers = [createPacker(), createPacker()];
    for (let round = 0; round < 12; round++) {
      const typed = packers.map((store, who) => {
        const before = store.get().boxes;
        // Each packer picks from their own half of the list, so they rarely change the same box.
        const half = Math.floor(before.length / 2);
        const box = random.pick(who === 0 ? before.slice(0, half) : before.slice(half)) ?? before[0];
        if (!box) return 0;
        const way = random.next();
        if (way < 0.1) store.edit(addBoxesLike(before, box.key, random.int(1, 3)).boxes);
        else if (way < 0.2) store.edit(before.filter((it) => it !== box));
        else store.edit(setUnitsOnBoxes(before, [box.key], random.pick(["A", "B"]), random.int(1, 9)));
        // The difference counts towards the expected total only once the save succeeds.
        return countAllUnits(store.get().boxes) - countAllUnits(before);
      });
      // Both have edited before either saves, so the second packer usually has to merge the first
      // one's changes.
      for (const [who, store] of packers.entries()) {
        const { status } = await store.flush();
        if (status === "saved") expected += typed[who]!;
        else {
          conflicts++;
          // Drops this packer's edit and loads the current plan, so the expected total stays the
          // same.
          store.discard(getPlan());
        }
        expect(countAllUnits(getPlan().boxes)).toBe(expected);
      }
    }
  }
  // There are 500 × 12 × 2 = 12,000 flushes, so fewer than 0.5% may end in a conflict.
  expect(conflicts).toBeLessThan(60);
});

test("ignores the refusal of a save that has since been discarded", async () => {
  const { store, typeWeight, endPause, respond, getShownState } = openStore();
  typeWeight("2");
  endPause();
  // Discarding marks the edit as settled while its save is still running. The late conflict must
  // then leave the new boxes and their status alone.
  store.discard(createPlan(9, "8"));
  await respond({ error: "Changed", failure: "conflict", revision: 9 });
  expect(getShownState()).toBe("8 saved");
});

test.each([
  ["an older plan", createPlan(5, "9"), "18in"],
  ["the same boxes, with the half-typed measure blank", createPlan(6, null), "18in"],
  ["other boxes of the same revision", createPlan(6, "9"), "9"],
  ["a newer plan", createPlan(7, "9"), "9"],
])("keeps or replaces a half-typed measure when the service sends %s", async (_, plan, weight) => {
  const { store, typeWeight, endPause, respond } = openStore();
  const { key } = store.get().boxes[0]!;
  typeWeight("18in");
  endPause();
  await respond({ plan: createPlan(6, null) });
  store.serverPlan(plan);
  // The key stays the same even when "9" replaces the text, because changing the box costs 1,
  // while removing it and adding another costs 3.
  expect(store.get().boxes).toMatchObject([{ key, weight }]);
});
