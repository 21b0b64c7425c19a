import { expect, test } from "vitest";
import type { WireBox } from "#core/api/records/shipments.ts";
import { random } from "#service/kernel/random.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { type Boxes, boxesFromServer, boxesToWire, newBoxKey, unitsBySku } from "../box.ts";
import { BoxAutosave, type BoxSave, type BoxSaveResult } from "./box-autosave.ts";
import { addBoxesLike, setUnitsOnBoxes } from "./box-edits.ts";
import { followBoxes } from "./follow-boxes.ts";
import { mergeBoxes } from "./merge-boxes.ts";

const planAt = (boxes_revision: number, weight: string | null = "1") => ({
  boxes_revision,
  boxes: [{ weight, contents: {} }],
});

function open() {
  const saves: (BoxSave & { end(result: BoxSaveResult): void })[] = [];
  let paused: (() => void) | null = null;
  const store = new BoxAutosave(planAt(5), (save) => new Promise((end) => saves.push({ ...save, end })), {
    schedule(callback) {
      paused = callback;
      return () => {
        paused = null;
      };
    },
  });
  return {
    store,
    saves,
    type: (weight: string) => store.edit(store.get().boxes.map((box) => ({ ...box, weight }))),
    endPause: () => paused?.(),
    sent: () => saves.map(({ boxes, revision }) => `${boxes[0]?.weight} on ${revision}`),
    shown: () => `${store.get().boxes[0]?.weight} ${store.get().status}`,
    async answer(result: BoxSaveResult) {
      saves.at(-1)!.end(result);
      await Promise.resolve();
    },
  };
}

test("saves quick edits together, and saves edits made during a save right after it", async () => {
  const { store, type, endPause, answer, sent, shown } = open();
  type("2");
  type("23");
  expect([sent(), shown()]).toEqual([[], "23 unsaved"]);
  endPause();
  type("4");
  type("45");
  const flushed = store.flush();
  expect([sent(), shown()]).toEqual([["23 on 5"], "45 saving"]);
  await answer({ plan: planAt(6) });
  await answer({ plan: planAt(7) });
  expect(sent()).toEqual(["23 on 5", "45 on 6"]);
  expect(await flushed).toMatchObject({ status: "saved", revision: 7 });
});

test("resends a lost save unchanged, then saves later edits", async () => {
  const { store, saves, type, endPause, answer, sent, shown } = open();
  type("2");
  endPause();
  await answer({ error: "No answer", failure: "lost" });
  expect(await store.flush()).toMatchObject({ status: "failed", error: "No answer" });
  type("3");
  endPause();
  await answer({ error: "No answer", failure: "lost" });
  store.retry();
  await answer({ plan: planAt(6) });
  await answer({ plan: planAt(7) });
  expect([sent(), shown()]).toEqual([["2 on 5", "2 on 5", "2 on 5", "3 on 6"], "3 saved"]);
  expect(saves.map(({ key }) => key === saves[0]?.key)).toEqual([true, true, true, false]);
});

test("resends an interrupted save first, then saves later edits on top of it", async () => {
  const { store, answer, saves, sent, shown } = open();
  const wire = (weight: string) => [{ ...boxesToWire(store.get().boxes)[0]!, weight }];
  const cutOff = { boxes: wire("2"), revision: 4, key: "first" };
  store.resume({ boxes: wire("3"), boxes_revision: 4, base: null, sent: cutOff });
  await answer({ error: "No answer", failure: "lost" });
  expect([saves.length, shown()]).toEqual([1, "3 failed"]);
  store.retry();
  await answer({ plan: planAt(5) });
  await answer({ plan: planAt(6) });
  expect([sent(), shown()]).toEqual([["2 on 4", "2 on 4", "3 on 5"], "3 saved"]);
  expect(saves.map(({ key }) => key === "first")).toEqual([true, true, false]);
});

test("saves an edit after its usual pause if the previous save was refused", async () => {
  const { type, endPause, answer, sent } = open();
  type("2");
  endPause();
  type("3");
  await answer({ error: "No", failure: "refused" });
  endPause();
  expect(sent()).toEqual(["2 on 5", "3 on 5"]);
});

test("saves nothing during a conflict until the user chooses to overwrite", async () => {
  const { store, type, endPause, answer, sent, shown } = open();
  type("2");
  endPause();
  await answer({ error: "Changed", failure: "conflict", revision: 7 });
  type("3");
  endPause();
  store.retry();
  store.serverPlan(planAt(7));
  expect([sent(), shown()]).toEqual([["2 on 5"], "3 conflict"]);
  store.overwrite();
  expect(sent().at(-1)).toBe("3 on 7");
});

const weighed = (weights: string) =>
  boxesFromServer(weights.split(" ").map((weight) => ({ weight, contents: {} })));

/** Creates boxes with these weights, and reuses the keys of `base` by position. */
const retyped = (base: Boxes, weights: string) =>
  weights
    .split(" ")
    .map((weight, place) => ({ ...weighed(weight)[0]!, key: base[place]?.key ?? newBoxKey() }));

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
  const base = weighed("1 2 3");
  const merged = mergeBoxes(base, retyped(base, typed), followBoxes(base, boxesToWire(weighed(saved))));
  expect(merged?.map(({ weight }) => weight).join(" ") ?? null).toBe(expected);
});

test("doesn't merge a weight in pounds with a colleague's switch to kilograms", () => {
  const base = weighed("1");
  const chosen = base.map((box) => ({ ...box, weight_unit: "KG" }));
  expect(mergeBoxes(base, retyped(base, "9"), chosen)).toBeNull();
});

/** Simulates a plan on the service and the people who pack it. */
function packedTogether(boxes: WireBox[]) {
  let plan = { boxes_revision: 1, boxes };
  return {
    plan: () => plan,
    packer: () =>
      new BoxAutosave(plan, async ({ boxes, revision }) => {
        await Promise.resolve();
        if (revision !== plan.boxes_revision)
          return { error: "Changed", failure: "conflict", revision: plan.boxes_revision, now: plan };
        plan = { boxes_revision: revision + 1, boxes };
        return { plan };
      }),
  };
}

const alike = (count: number): WireBox[] =>
  Array.from({ length: count }, () => ({ ...boxesToWire(weighed("1"))[0]!, contents: { A: 1 } }));

test("keeps every unit in its box when two people pack 40 boxes together", async () => {
  const { plan, packer } = packedTogether(alike(40));
  const [ann, ben] = [packer(), packer()];
  const pack = (store: BoxAutosave, place: number, contents: Record<string, number>) =>
    store.edit(store.get().boxes.map((box, index) => (index === place ? { ...box, contents } : box)));
  const add = (store: BoxAutosave, contents: Record<string, number>) =>
    store.edit([...store.get().boxes, { ...store.get().boxes[0]!, key: newBoxKey(), contents }]);

  for (let place = 0; place < 20; place++) {
    pack(ann, place, { A: place + 1 });
    pack(ben, 39 - place, { B: place + 1 });
    if (place % 8 === 0) add(ann, { C: place + 1 });
    if (place % 6 === 0) add(ben, { D: place + 1 });
    await Promise.all([ann.flush(), place % 3 && ben.flush()]);
  }
  await ben.flush();
  const packed = plan().boxes.map(({ contents }) => Object.entries(contents).join());
  expect(packed.slice(0, 40)).toEqual([
    ...Array.from({ length: 20 }, (_, place) => `A,${place + 1}`),
    ...Array.from({ length: 20 }, (_, place) => `B,${20 - place}`),
  ]);
  expect(packed.slice(40).toSorted()).toEqual(["C,1", "C,17", "C,9", "D,1", "D,13", "D,19", "D,7"]);
});

test("loses no units and rarely reports a conflict when two people also copy and remove boxes", async () => {
  const dice = random("packers");
  const unitsOf = (boxes: readonly WireBox[]) => sumOf([...unitsBySku(boxes).values()], (units) => units);
  let conflicts = 0;
  for (let session = 0; session < 500; session++) {
    const { plan, packer } = packedTogether(alike(dice.int(4, 12)));
    let expected = unitsOf(plan().boxes);
    const packers = [packer(), packer()];
    for (let round = 0; round < 12; round++) {
      const typed = packers.map((store, who) => {
        const before = store.get().boxes;
        const half = Math.floor(before.length / 2);
        const box = dice.pick(who === 0 ? before.slice(0, half) : before.slice(half)) ?? before[0];
        if (!box) return 0;
        const way = dice.next();
        if (way < 0.1) store.edit(addBoxesLike(before, box.key, dice.int(1, 3)).boxes);
        else if (way < 0.2) store.edit(before.filter((it) => it !== box));
        else store.edit(setUnitsOnBoxes(before, [box.key], dice.pick(["A", "B"]), dice.int(1, 9)));
        return unitsOf(store.get().boxes) - unitsOf(before);
      });
      for (const [who, store] of packers.entries()) {
        const { status } = await store.flush();
        if (status === "saved") expected += typed[who]!;
        else {
          conflicts++;
          store.discard(plan());
        }
        expect(unitsOf(plan().boxes)).toBe(expected);
      }
    }
  }
  expect(conflicts).toBeLessThan(60);
});

test("ignores the refusal of a save that has since been discarded", async () => {
  const { store, type, endPause, answer, shown } = open();
  type("2");
  endPause();
  store.discard(planAt(9, "8"));
  await answer({ error: "Changed", failure: "conflict", revision: 9 });
  expect(shown()).toBe("8 saved");
});

test.each([
  ["an older plan", planAt(5, "9"), "18in"],
  ["the same boxes, with the half-typed measure blank", planAt(6, null), "18in"],
  ["other boxes of the same revision", planAt(6, "9"), "9"],
  ["a newer plan", planAt(7, "9"), "9"],
])("keeps or replaces a half-typed measure when the service sends %s", async (_, plan, weight) => {
  const { store, type, endPause, answer } = open();
  const { key } = store.get().boxes[0]!;
  type("18in");
  endPause();
  await answer({ plan: planAt(6, null) });
  store.serverPlan(plan);
  expect(store.get().boxes).toMatchObject([{ key, weight }]);
});
