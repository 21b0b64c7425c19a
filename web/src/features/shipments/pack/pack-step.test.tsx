import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { AmazonStepAnswer, LabelSettings } from "#core/api/records/shipments.ts";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type Opening, openPage } from "#testing/open-page.tsx";
import { field, openPlan } from "#testing/open-plan.ts";
import { printFnskuLabels } from "../labels/print.ts";

vi.mock("../labels/print.ts", { spy: true });

const SAVES = "PUT */boxes";
const rowNames = () =>
  [...document.querySelectorAll(".box-grid tbody tr")].map((row) => row.getAttribute("aria-label"));

/** A draft of four products with these boxes, each holding one unit of the first. */
async function openBoxes(sizes: object[], opening?: Opening) {
  const page = await openPlan("Weekend", "", opening);
  const sku = page.plan.items[0]!.seller_sku;
  const put = async (all: object[]) =>
    page.ask(`PUT ${page.path}/boxes`, {
      boxes: all.map((size) => ({
        length: 12,
        width: 10,
        height: 8,
        weight: 5,
        contents: { [sku]: 1 },
        ...size,
      })),
      expected_revision: (await page.stored()).boxes_revision,
    });
  await put(sizes);
  await act(() => page.cache.invalidateQueries());
  await page.press("Continue to packing");
  async function retype(label: string, keys: string) {
    await page.user.tripleClick(field(label));
    await page.user.keyboard(keys);
  }
  return Object.assign(page, { sku, put, retype });
}

test("boxes are packed by keys alone, and saved once after a pause", async () => {
  const page = await openBoxes([{}]);
  const [, second] = page.plan.items;
  await page.retype("Weight of box 1", "{ArrowRight}{ArrowRight}-3{Enter}+{ArrowUp}");
  expect(document.activeElement).toBe(field(`${second?.seller_sku} in box 1`));
  await page.pass(700);
  expect((await page.stored()).boxes).toMatchObject([
    { weight: "5", contents: { [page.sku]: 1, [second!.seller_sku]: 3 } },
    { weight: "5", contents: { [second!.seller_sku]: second!.quantity - 3 } },
  ]);
  expect(page.sent(SAVES)).toHaveLength(1);
  expect(document.activeElement).toBe(field(`${second?.seller_sku} in box 1`));
});

test("a column is pasted without its heading, and what holds no whole numbers changes nothing", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  const { user, sku } = page;
  const pasted = async (text: string) => {
    await user.click(field(`${sku} in box 1`));
    await user.paste(text);
    await page.pass(700);
    return (await page.stored()).boxes.map(({ contents }) => contents[sku]);
  };
  expect(await pasted("Units\n2.0\n3\n4")).toEqual([2, 3, 4]);
  expect(await pasted("5\t7")).toEqual([2, 3, 4]);
  expect(page.toasts()).toEqual(["Only whole numbers can be pasted here"]);
});

test("typing in one box never changes the alike ones above it", async () => {
  const page = await openBoxes([...Array(9).fill({}), { weight: 7 }]);
  await page.retype("Weight of box 10", "5");
  expect(rowNames()).toEqual(["Boxes 1 to 9", "Box 10"]);
  await page.user.keyboard("0");
  expect(field("Weight of boxes 1–9").value).toBe("5");
  await page.user.keyboard("{Backspace}");
  await page.user.click(field("Find box number"));
  await page.pass(700);
  expect(rowNames()).toEqual(["Boxes 1 to 10"]);
  await page.user.keyboard("4{Enter}");
  expect(document.activeElement).toBe(field("Length of box 4"));
});

test.each(["by its button", "by the search"])(
  "alike boxes that were opened %s are weighed one by one",
  async (way) => {
    const page = await openBoxes(Array(10).fill({}));
    if (way === "by its button") await page.press("Show each of boxes 1–10");
    else {
      await page.user.click(field("Find box number"));
      await page.user.keyboard("1{Enter}");
    }
    await page.retype("Weight of box 1", "6{ArrowDown}7{ArrowDown}8");
    await page.pass(700);
    expect((await page.stored()).boxes.map(({ weight }) => weight)).toEqual([
      "6",
      "7",
      "8",
      ...Array(7).fill("5"),
    ]);
    await page.press("Group boxes like box 4");
    expect(rowNames()).toEqual(["Box 1", "Box 2", "Box 3", "Boxes 4 to 10"]);
  },
);

test("a box that was searched for to correct it joins the alike ones below it", async () => {
  const page = await openBoxes([{ weight: 50 }, ...Array(9).fill({})]);
  await page.user.click(field("Find box number"));
  await page.user.keyboard("1{Enter}");
  await page.retype("Weight of box 1", "5");
  await page.user.click(field("Find box number"));
  await page.pass(700);
  expect(rowNames()).toEqual(["Boxes 1 to 10"]);
});

test("boxes that differ in a unit each show their own, and keep it when the other unit changes", async () => {
  const page = await openBoxes([{}, { weight: 20, weight_unit: "KG" }]);
  await page.user.click(field("Units per box (advanced)"));
  await page.user.selectOptions(field("Dimensions in"), "CM");
  screen.getByRole("columnheader", { name: "Size L × W × H (cm)" });
  screen.getByRole("columnheader", { name: "Weight" });
  expect(field("Weight unit of box 2").value).toBe("KG");
});

test("a save whose answer was lost is no conflict with itself", async () => {
  const page = await openBoxes([{}]);
  const lost = page.hold(SAVES);
  await page.retype("Weight of box 1", "6");
  await page.pass(700);
  await lost.lose();
  screen.getByText("Not saved");
  page.control.fault({ path: `${page.path}/boxes`, status: 429, times: 1 });
  await page.press("Retry");
  await page.retype("Length of box 1", "18in");
  await page.pass(700);
  screen.getByText("Saved");
  expect(field("Length of box 1").value).toBe("18in");
  expect((await page.stored()).boxes).toMatchObject([{ weight: "6", length: null }]);
});

test("boxes that are typed on while an earlier visit still saves are no conflict", async () => {
  const page = await openBoxes([{}]);
  const first = page.hold(SAVES);
  for (const height of ["6", "7"]) {
    await page.retype("Height of box 1", height);
    await page.go("/shipments");
    await page.go(`${page.path}?step=pack`);
  }
  expect(field("Height of box 1").value).toBe("7");
  await first.release();
  await page.pass(700);
  screen.getByText("Saved");
  expect((await page.stored()).boxes).toMatchObject([{ height: "7" }]);
});

test("a conflict guards the page, and nothing is discarded until the saved boxes have come", async () => {
  const page = await openBoxes([{}]);
  await page.put([{ weight: 9 }]);
  await page.retype("Weight of box 1", "6");
  await page.pass(700);
  await page.go("/shipments");
  await page.press("Keep editing");
  page.control.fault({ path: page.path, method: "GET", status: 500, times: 1 });
  await page.press("Load the saved boxes");
  expect(field("Weight of box 1").value).toBe("6");
  await page.press("Load the saved boxes");
  expect(field("Weight of box 1").value).toBe("9");
});

test("two people pack one plan, and are told of a box that got another number", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }]);
  await page.retype("Weight of box 1", "8");
  await page.press("Add box");
  await page.put([{ weight: 5 }, { weight: 9 }, { weight: 7 }]);
  await page.pass(700);
  expect((await page.stored()).boxes.map(({ weight }) => Number(weight))).toEqual([8, 9, 7, 6]);
  expect(field("Weight of box 3").value).toBe("7");
  await page.go("/shipments");
  expect(page.toasts()).toEqual([`Box 3 of “${page.plan.name}” is now box 4.`]);
});

test("one weighs the carton that another has filled, who is at the next one by then", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6, contents: {} }]);
  const filled = { weight: 6, contents: { [page.sku]: 4 } };
  await page.put([{ weight: 5 }, filled, { weight: 6, contents: {} }]);
  await page.retype("Weight of box 2", "9");
  await page.pass(700);
  expect((await page.stored()).boxes.slice(1)).toMatchObject([
    { weight: "9", contents: filled.contents },
    { weight: "6", contents: {} },
  ]);
  expect(page.toasts()).toEqual([]);
});

test("the next carton of a colleague appears while one waits for it", async () => {
  const page = await openBoxes([{}]);
  await page.put([{}, { weight: 7 }]);
  await page.pass(45_000);
  expect(field("Weight of box 2").value).toBe("7");
});

test("the cursor stays on its carton when a colleague's copy of another gives it a new number", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  await page.user.click(field("Weight of box 3"));
  await page.put([{ weight: 5 }, { weight: 5 }, { weight: 6 }, { weight: 7 }]);
  await act(() => page.cache.invalidateQueries());
  await page.settled();
  expect(document.activeElement).toBe(field("Weight of box 4"));
  expect(page.toasts()).toEqual([`Boxes 2–3 of “${page.plan.name}” are now boxes 3–4.`]);
});

test("packing prints the labels that are due, and none twice", async () => {
  const page = await openBoxes([{ contents: {} }], {
    async before({ ask }) {
      const settings = await ask<LabelSettings>("GET /shipments/label-settings");
      await ask("PUT /shipments/label-settings", { ...settings, auto_print: true });
    },
  });
  const printed: number[] = [];
  vi.mocked(printFnskuLabels).mockImplementation(({ length }) => printed.push(length) > 0);
  for (const units of ["3", "1", "4"]) await page.retype(`${page.sku} in box 1`, `${units}{Tab}`);
  expect(printed).toEqual([3, 1]);
});

test("a box is edited while a product of it is still being removed", async () => {
  const page = await openPlan("Weekend");
  const [kept, removed] = page.plan.items.map(({ seller_sku }) => seller_sku) as [string, string];
  const box = { length: 12, width: 10, height: 8, weight: 5, contents: { [kept]: 1, [removed]: 2 } };
  await page.ask(`PUT ${page.path}/boxes`, {
    boxes: [box],
    expected_revision: (await page.stored()).boxes_revision,
  });
  await act(() => page.cache.invalidateQueries());
  const removal = page.hold("DELETE */items/*");
  await page.press(new RegExp(`^Remove.*${removed}`));
  await page.press("Continue to packing");
  await page.user.type(field("Weight of box 1"), "7");
  await page.pass(700);
  expect(page.sent(SAVES)).toEqual([]);
  await removal.release();
  expect((await page.stored()).boxes).toMatchObject([{ weight: "57", contents: { [kept]: 1 } }]);
  screen.getByText(`Take 2 units of ${removed} out of box 1.`);
});

test("units of a product that a colleague has removed don't vanish without a word", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }]);
  const { id, seller_sku } = page.plan.items[1]!;
  await page.retype(`${seller_sku} in box 2`, "3");
  await page.ask(`DELETE ${page.path}/items/${id}`);
  await page.pass(700);
  expect(page.toasts()).toEqual([`${seller_sku} is no longer in “${page.plan.name}”`]);
  screen.getByText(`Take 3 units of ${seller_sku} out of box 2.`);

  await page.ask(`DELETE ${page.path}/items/${page.plan.items[0]!.id}`);
  await page.pass(45_000);
  expect(page.toasts()).toEqual([`${seller_sku}, ${page.sku} are no longer in “${page.plan.name}”`]);
});

test("who packs is told of a product that a colleague removes, until that is dismissed", async () => {
  const page = await openBoxes([{}, { contents: {} }, { weight: 6 }]);
  const removed = page.plan.items[0]!;
  await page.ask(`DELETE ${page.path}/items/${removed.id}`);
  await page.pass(45_000);
  await page.pass(600_000);
  expect(page.toasts()).toEqual([`${page.sku} is no longer in “${page.plan.name}”`]);
  screen.getByText(`Take 2 units of ${page.sku} out of boxes 1, 3.`);
});

test("one Enter removes one box", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  screen.getByRole("button", { name: "Remove box 1" }).focus();
  await page.user.keyboard("{Enter}{Enter}X001ABC{Enter}");
  expect(rowNames()).toEqual(["Box 1", "Box 2"]);
  expect(document.activeElement).toBe(field("Select box 1"));
});

/** What a colleague does at the other desk. */
async function sendBoxes({ ask, path }: Awaited<ReturnType<typeof openPlan>>) {
  const { plan } = await ask<AmazonStepAnswer>(`POST ${path}/amazon/create`);
  await ask(`POST ${path}/amazon/packing`, { option_id: plan.packing_options[0]?.packingOptionId });
}

test("boxes that a colleague's sending has locked can only be given up", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  const { value } = field("Weight of box 1");
  await page.user.type(field("Weight of box 1"), "1");
  await sendBoxes(page);
  await page.pass(700);
  page.main.getByText("Choose placement");
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
  await page.press("Discard my changes");
  expect(field("Weight of box 1").value).toBe(value);
  screen.getByText("Saved");
});

test("a draft whose boxes aren't saved isn't sent, and is deleted without a second question", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  page.control.fault({ path: `${page.path}/boxes`, status: 500 });
  await page.user.type(field("Weight of box 1"), "1");
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  expect(page.toasts()).toEqual(["The boxes aren't saved yet: retry or discard first."]);
  expect(page.sent("POST */create")).toEqual([]);
  await page.press("Back to boxes", 1);
  screen.getByRole("button", { name: "Retry" });

  await page.press("More shipment actions");
  await page.user.click(screen.getByRole("menuitem", { name: "Delete draft" }));
  await page.press("Delete the draft");
  expect(page.address()).toBe("/shipments");
});

test("what waits is saved in the plan's own workspace when that is left", async () => {
  const page = await openBoxes([{}]);
  await page.retype("Weight of box 1", "6");
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.settled();
  expect((await page.stored()).boxes).toMatchObject([{ weight: "6" }]);
});

test("boxes that an outage held back are taken up at the next visit", async () => {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503 });
  await page.retype("Weight of box 1", "6");
  await page.go("/shipments");
  page.control.clearFaults();
  await page.go(`${page.path}?step=pack`);
  expect((await page.stored()).boxes).toMatchObject([{ weight: "6" }]);
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("boxes that an outage held back until a colleague sent the plan don't vanish without a word", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  page.control.fault({ path: `${page.path}/boxes`, status: 503 });
  await page.user.type(field("Weight of box 1"), "1");
  await page.go("/calculator");
  page.control.clearFaults();
  await sendBoxes(page);
  page.cache.clear();
  await page.go(`${page.path}?step=pack`);
  expect(page.toasts()).toContain("Your last changes to the boxes may not be saved");
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

/** Types a weight and closes the window, which never sees an answer. */
async function closeWhileTyping(page: Awaited<ReturnType<typeof openBoxes>>, weight: string) {
  const save = page.hold(SAVES);
  await page.retype("Weight of box 1", weight);
  act(() => void window.dispatchEvent(new Event("beforeunload", { cancelable: true })));
  const kept = { ...localStorage };
  await save.release();
  await page.go("/calculator");
  page.cache.clear();
  Object.assign(localStorage, kept);
}

test("a save that was under way when the window closed doesn't come back over a colleague's boxes", async () => {
  const page = await openBoxes([{}, {}]);
  await closeWhileTyping(page, "6");
  await page.put([{ weight: 6 }, { weight: 9 }]);
  await page.go(`${page.path}?step=pack`);
  screen.getByText("Saved");
  expect([1, 2].map((box) => field(`Weight of box ${box}`).value)).toEqual(["6", "9"]);
  expect((await page.stored()).boxes).toMatchObject([{ weight: 6 }, { weight: 9 }]);
});

test("case packs replace the boxes that the question names, and can be undone", async () => {
  const page = await openBoxes([{}, { weight: 7 }]);
  await page.press("Case-pack boxes");
  screen.getByText("This removes boxes 1, 2 (2 units packed by hand). You can undo it right after.");
  await page.put([{ weight: 9 }]);
  await page.press("Replace 2 boxes");
  const slow = page.hold("POST */case-pack");
  await page.press("Replace 1 boxes");
  expect(field("Weight of box 1").disabled).toBe(true);
  await slow.release();
  expect(field("Weight of box 1").value).toBe("22");
  act(() => screen.getByText("Undo").click());
  await page.pass(700);
  expect((await page.stored()).boxes).toMatchObject([{ weight: "9" }]);
});

/** Leaves boxes behind that no save has reached. */
async function leaveBoxes() {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}*`, status: 503 });
  await page.retype("Weight of box 1", "6");
  await page.pass(700);
  await page.go("/calculator");
  await page.pass(ASK_AGAIN_MS);
  expect(Object.keys(localStorage).join()).toContain("unsent");
  page.control.clearFaults();
  return page;
}

test("boxes that an outage held back are saved from their own page", async () => {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503, times: 1 });
  await page.retype("Weight of box 1", "6");
  await page.pass(700);
  screen.getByText("Not saved");
  await page.pass(ASK_AGAIN_MS);
  screen.getByText("Saved");
});

test("boxes that an outage held back are sent by their shipment, to which the message leads", async () => {
  const page = await leaveBoxes();
  expect((await page.stored()).boxes).toMatchObject([{ weight: 5 }]);
  await page.press("Open the shipment");
  await page.pass(ASK_AGAIN_MS);
  expect((await page.stored()).boxes).toMatchObject([{ weight: "6" }]);
  expect(page.toasts()).toEqual([]);
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("boxes that a closed window held back are named at the next start", async () => {
  const { path, close } = await leaveBoxes();
  close();
  const page = await openPage("/calculator");
  await page.press("Open the shipment");
  expect(page.address()).toContain(path);
});

test("the message goes also where the boxes had arrived without an answer", async () => {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503, afterwards: true, times: 1 });
  await page.retype("Weight of box 1", "6");
  await page.go("/calculator");
  expect(page.toasts()).toHaveLength(1);
  await page.go(`${page.path}?step=pack`);
  await page.pass(500);
  expect(page.toasts()).toEqual([]);
});

test("held-back boxes that a colleague has changed wait for the person to choose", async () => {
  const page = await leaveBoxes();
  await page.put([{ weight: 9 }]);
  await page.press("Open the shipment");
  await page.press("Continue to packing");
  await page.press(/^Keep mine/);
  expect((await page.stored()).boxes).toMatchObject([{ weight: "6" }]);
});

test("held-back boxes are forgotten once their plan is deleted", async () => {
  const page = await leaveBoxes();
  await page.ask(`DELETE ${page.path}`);
  await page.press("Open the shipment");
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("a box that was added while the network was gone joins those that a colleague saved meanwhile", async () => {
  const page = await openBoxes([{ weight: 5 }]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503, times: 1 });
  await page.press("Add box");
  await page.retype("Weight of box 2", "6");
  await page.pass(700);
  screen.getByText("Not saved");
  await page.put([{ weight: 9 }]);
  await page.pass(ASK_AGAIN_MS);
  screen.getByText("Saved");
  expect((await page.stored()).boxes.map(({ weight }) => Number(weight))).toEqual([9, 6]);
});
