import { expect, test } from "vitest";
import { boxesToWire } from "../box.ts";
import { BoxAutosave, type BoxSave, type BoxSaveResult } from "./box-autosave.ts";

const planAt = (boxes_revision: number, weight: string | null = "1") => ({
  boxes_revision,
  boxes: [{ weight, contents: {} }],
});

function open() {
  const saves: (BoxSave & { end(result: BoxSaveResult): void })[] = [];
  let paused: (() => void) | null = null;
  const store = new BoxAutosave(
    planAt(5),
    (save) => new Promise((end) => saves.push({ ...save, end })),
    (callback) => {
      paused = callback;
      return () => {
        paused = null;
      };
    },
  );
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

test("a burst is one save, and what is typed during a save follows it at once", async () => {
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

test("a lost save is sent again as it was, and then what was typed since", async () => {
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

test("what was typed after a save that was cut off follows it, on the boxes which that save made", async () => {
  const { store, answer, saves, sent, shown } = open();
  const wire = (weight: string) => [{ ...boxesToWire(store.get().boxes)[0]!, weight }];
  const cutOff = { boxes: wire("2"), revision: 4, key: "first" };
  store.resume({ boxes: wire("3"), boxes_revision: 4, sent: cutOff });
  await answer({ error: "No answer", failure: "lost" });
  expect([saves.length, shown()]).toEqual([1, "3 failed"]);
  store.retry();
  await answer({ plan: planAt(5) });
  await answer({ plan: planAt(6) });
  expect([sent(), shown()]).toEqual([["2 on 4", "2 on 4", "3 on 5"], "3 saved"]);
  expect(saves.map(({ key }) => key === "first")).toEqual([true, true, false]);
});

test("an edit during a save that is refused goes when its own pause ends", async () => {
  const { type, endPause, answer, sent } = open();
  type("2");
  endPause();
  type("3");
  await answer({ error: "No", failure: "refused" });
  endPause();
  expect(sent()).toEqual(["2 on 5", "3 on 5"]);
});

test("a conflict holds the edits until they are saved over the others", async () => {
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

test("the refusal of a save that was discarded meanwhile is ignored", async () => {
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
])("when %s arrives", async (_, plan, weight) => {
  const { store, type, endPause, answer } = open();
  const { key } = store.get().boxes[0]!;
  type("18in");
  endPause();
  await answer({ plan: planAt(6, null) });
  store.serverPlan(plan);
  expect(store.get().boxes).toMatchObject([{ key, weight }]);
});
