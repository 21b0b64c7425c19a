/*
 * Tests the packing step through the whole page, with typed keys and clicks on one side and a
 * simulated service on the other. Most tests begin with openBoxes, which stores boxes and opens
 * the step. Colleagues are played by calling the service directly, outages by faults or held
 * responses, and pauses by advancing the clock. The results are checked in the fields and messages
 * as well as in the plan that the service holds.
 */
import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { AmazonStepResponse, LabelSettings } from "#core/api/records/shipments.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { getField, openPlan } from "#testing/open-plan.ts";
import { printFnskuLabels } from "../labels/print.ts";

// With spy, the module keeps its real behavior but its calls can be observed or replaced, as the
// test about printed labels does.
vi.mock("../labels/print.ts", { spy: true });

const SAVES = "PUT */boxes";
/**
 * Reads the names that BoxRow gives its table rows: "Box 1" for a single box, "Boxes 1 to 9" for a
 * group. The labels of the fields are written differently, as in "boxes 1–9".
 */
const getRowNames = () =>
  [...document.querySelectorAll(".box-grid tbody tr")].map((row) => row.getAttribute("aria-label"));

/** Opens a draft with these boxes. Unless specified otherwise, each contains one unit of the first product. */
async function openBoxes(sizes: object[], opening?: PageOptions) {
  // The plan opens before the packing step, so that the boxes can be stored first.
  const page = await openPlan("Weekend", "", opening);
  const sku = page.plan.items[0]!.seller_sku;
  // Replaces all boxes on the service. It reads the current revision just before each call, so it
  // is accepted like a save by a colleague, while the page may still hold an older revision.
  const put = async (all: object[]) =>
    page.callService(`PUT ${page.path}/boxes`, {
      boxes: all.map((size) => ({
        length: 12,
        width: 10,
        height: 8,
        weight: 5,
        contents: { [sku]: 1 },
        ...size,
      })),
      expected_revision: (await page.fetchPlan()).boxes_revision,
    });
  await put(sizes);
  // Makes the page load the stored boxes before the step opens.
  await act(() => page.cache.invalidateQueries());
  await page.press("Continue to packing");
  async function retype(label: string, keys: string) {
    // A triple click selects the whole text, so the first key replaces it instead of adding to it.
    await page.user.tripleClick(getField(label));
    await page.user.keyboard(keys);
  }
  return Object.assign(page, { sku, put, retype });
}

test("packs boxes using only the keyboard, and saves once after a pause", async () => {
  const page = await openBoxes([{}]);
  const [, second] = page.plan.items;
  // The two right arrows lead from the weight to the second product, as the selected text ends at
  // the end of each field. There, 3 units are entered. Enter adds box 2 in the same column, "+"
  // fills it with the remaining quantity − 3 units, and the up arrow returns to box 1.
  await page.retype("Weight of box 1", "{ArrowRight}{ArrowRight}-3{Enter}+{ArrowUp}");
  expect(document.activeElement).toBe(getField(`${second?.seller_sku} in box 1`));
  await page.advanceTime(700);
  expect((await page.fetchPlan()).boxes).toMatchObject([
    { weight: "5", contents: { [page.sku]: 1, [second!.seller_sku]: 3 } },
    { weight: "5", contents: { [second!.seller_sku]: second!.quantity - 3 } },
  ]);
  // All of these edits happened within one pause, so they share a single request.
  expect(page.getRequests(SAVES)).toHaveLength(1);
  expect(document.activeElement).toBe(getField(`${second?.seller_sku} in box 1`));
});

test("pastes a column without its heading, and rejects anything but whole numbers", async () => {
  // The weights differ so that the boxes stay in three rows. Identical boxes would be grouped, and
  // there would be no field for box 1 alone.
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  const { user, sku } = page;
  const pasteText = async (text: string) => {
    await user.click(getField(`${sku} in box 1`));
    await user.paste(text);
    await page.advanceTime(700);
    return (await page.fetchPlan()).boxes.map(({ contents }) => contents[sku]);
  };
  // The heading is skipped and "2.0" counts as the whole number 2.
  expect(await pasteText("Units\n2.0\n3\n4")).toEqual([2, 3, 4]);
  // Text with a tab is rejected as a whole, so the first box doesn't become 5 either.
  expect(await pasteText("5\t7")).toEqual([2, 3, 4]);
  expect(page.getToasts()).toEqual(["Only whole numbers can be pasted here"]);
});

test("doesn't change the identical boxes above when typing in one box", async () => {
  const page = await openBoxes([...Array(9).fill({}), { weight: 7 }]);
  await page.retype("Weight of box 10", "5");
  // Box 10 now equals the nine above, but it has the focus and so keeps its own row.
  expect(getRowNames()).toEqual(["Boxes 1 to 9", "Box 10"]);
  await page.user.keyboard("0");
  // The added digit made box 10 weigh 50, and the group above must still show 5.
  expect(getField("Weight of boxes 1–9").value).toBe("5");
  await page.user.keyboard("{Backspace}");
  // Moving the focus out of the row lets box 10 join the group, since it weighs 5 again.
  await page.user.click(getField("Find box number"));
  await page.advanceTime(700);
  expect(getRowNames()).toEqual(["Boxes 1 to 10"]);
  // Searching for a number inside a group opens the group, so box 4 gets its own row and fields.
  await page.user.keyboard("4{Enter}");
  expect(document.activeElement).toBe(getField("Length of box 4"));
});

test.each(["with the button", "with the search"])(
  "edits identical boxes one by one after expanding them %s",
  async (way) => {
    const page = await openBoxes(Array(10).fill({}));
    if (way === "with the button") await page.press("Show each of boxes 1–10");
    else {
      await page.user.click(getField("Find box number"));
      await page.user.keyboard("1{Enter}");
    }
    // Each arrow key selects the text of the next field, so the digits replace the old 5. The
    // decimal comma in "8,5" becomes a point.
    await page.retype("Weight of box 1", "6{ArrowDown}7{ArrowDown}8,5");
    await page.advanceTime(700);
    expect((await page.fetchPlan()).boxes.map(({ weight }) => weight)).toEqual([
      "6",
      "7",
      "8.5",
      ...Array(7).fill("5"),
    ]);
    // The first three boxes now differ from their neighbors, so only the seven unchanged ones can
    // be grouped again.
    await page.press("Group boxes like box 4");
    expect(getRowNames()).toEqual(["Box 1", "Box 2", "Box 3", "Boxes 4 to 10"]);
  },
);

test("groups a box with the identical ones below once it has been corrected", async () => {
  const page = await openBoxes([{ weight: 50 }, ...Array(9).fill({})]);
  await page.user.click(getField("Find box number"));
  await page.user.keyboard("1{Enter}");
  await page.retype("Weight of box 1", "5");
  // The corrected box is grouped only after the focus has left its row.
  await page.user.click(getField("Find box number"));
  await page.advanceTime(700);
  expect(getRowNames()).toEqual(["Boxes 1 to 10"]);
});

test("shows each box's own unit if they differ, and keeps it when the other unit changes", async () => {
  const page = await openBoxes([{}, { weight: 20, weight_unit: "KG" }]);
  await page.user.click(getField("Units per box (advanced)"));
  await page.user.selectOptions(getField("Dimensions in"), "CM");
  // The dimension unit is the same for both boxes, so it appears in the header. The weight units
  // differ, so that header has none. These queries throw if the header isn't found, which makes
  // them checks.
  screen.getByRole("columnheader", { name: "Size L × W × H (cm)" });
  screen.getByRole("columnheader", { name: "Weight" });
  expect(getField("Weight unit of box 2").value).toBe("KG");
});

test("doesn't report a conflict with its own save after a lost response", async () => {
  const page = await openBoxes([{}]);
  // The service receives this save, but the page doesn't get the answer. The page's revision is
  // therefore behind because of its own change.
  const lost = page.holdResponse(SAVES);
  await page.retype("Weight of box 1", "6");
  await page.advanceTime(700);
  await lost.lose();
  screen.getByText("Not saved");
  // Makes the retry fail once as well, before the later save goes through.
  page.control.fault({ path: `${page.path}/boxes`, status: 429, times: 1 });
  await page.press("Retry");
  await page.retype("Length of box 1", "18in");
  await page.advanceTime(700);
  screen.getByText("Saved");
  expect(getField("Length of box 1").value).toBe("18in");
  // The text "18in" isn't a number, so the service stores null as the length, while the field
  // keeps what was typed.
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "6", length: null }]);
});

test("doesn't report a conflict if the previous visit's save is still running", async () => {
  const page = await openBoxes([{}]);
  const first = page.holdResponse(SAVES);
  // The first round starts a save whose response is held. The second one edits the box again on a
  // new visit, while that save is still open.
  for (const height of ["6", "7"]) {
    await page.retype("Height of box 1", height);
    await page.go("/shipments");
    await page.go(`${page.path}?step=pack`);
  }
  expect(getField("Height of box 1").value).toBe("7");
  await first.release();
  await page.advanceTime(700);
  screen.getByText("Saved");
  expect((await page.fetchPlan()).boxes).toMatchObject([{ height: "7" }]);
});

test("warns before leaving during a conflict, and keeps the edits until the saved boxes have loaded", async () => {
  const page = await openBoxes([{}]);
  // The colleague and the user change the same weight, which can't be merged and leads to a
  // conflict.
  await page.put([{ weight: 9 }]);
  await page.retype("Weight of box 1", "6");
  await page.advanceTime(700);
  await page.go("/shipments");
  await page.press("Keep editing");
  // The first attempt to load fails, and the edit to 6 must still be there. The second attempt
  // replaces it with 9.
  page.control.fault({ path: page.path, method: "GET", status: 500, times: 1 });
  await page.press("Load the saved boxes");
  expect(getField("Weight of box 1").value).toBe("6");
  await page.press("Load the saved boxes");
  expect(getField("Weight of box 1").value).toBe("9");
});

test("merges two people's boxes, and says which box has a new number", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }]);
  await page.retype("Weight of box 1", "8");
  await page.press("Add box");
  // The colleague changes box 2 and adds a box 3, while the user has changed box 1 and added a box
  // 3 as well. The merge keeps all four changes: 8, 9, the colleague's 7, and then the user's new
  // box with 6.
  await page.put([{ weight: 5 }, { weight: 9 }, { weight: 7 }]);
  await page.advanceTime(700);
  // Typed weights are stored as text and those sent by put as numbers, so they are converted
  // before the comparison.
  expect((await page.fetchPlan()).boxes.map(({ weight }) => Number(weight))).toEqual([8, 9, 7, 6]);
  expect(getField("Weight of box 3").value).toBe("7");
  await page.go("/shipments");
  expect(page.getToasts()).toEqual([`Box 3 of “${page.plan.name}” is now box 4.`]);
});

test("merges one person's weight with a colleague's contents for the same box", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6, contents: {} }]);
  const filled = { weight: 6, contents: { [page.sku]: 4 } };
  // The colleague's third box looks exactly like box 2 did before. The merge must still match the
  // user's box 2 with the filled one, and not put the weight of 9 on the new box.
  await page.put([{ weight: 5 }, filled, { weight: 6, contents: {} }]);
  await page.retype("Weight of box 2", "9");
  await page.advanceTime(700);
  expect((await page.fetchPlan()).boxes.slice(1)).toMatchObject([
    { weight: "9", contents: filled.contents },
    { weight: "6", contents: {} },
  ]);
  // No box got a new number, so there is nothing to tell the user.
  expect(page.getToasts()).toEqual([]);
});

test("shows a colleague's new box without a reload", async () => {
  const page = await openBoxes([{}]);
  await page.put([{}, { weight: 7 }]);
  // Long enough for the page to fetch the plan again by itself.
  await page.advanceTime(45_000);
  expect(getField("Weight of box 2").value).toBe("7");
});

test("keeps the cursor in its box when a colleague's new box changes its number", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  await page.user.click(getField("Weight of box 3"));
  // The extra box near the top moves the boxes with 6 and 7 from numbers 2 and 3 to 3 and 4. The
  // focus has to follow the box, not its number.
  await page.put([{ weight: 5 }, { weight: 5 }, { weight: 6 }, { weight: 7 }]);
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  expect(document.activeElement).toBe(getField("Weight of box 4"));
  expect(page.getToasts()).toEqual([`Boxes 2–3 of “${page.plan.name}” are now boxes 3–4.`]);
});

test("prints each label only once while packing", async () => {
  const page = await openBoxes([{ contents: {} }], {
    // Automatic printing has to be on before the page renders and reads the settings.
    async beforeRender({ callService }) {
      const settings = await callService<LabelSettings>("GET /shipments/label-settings");
      await callService("PUT /shipments/label-settings", { ...settings, auto_print: true });
    },
  });
  const printed: number[] = [];
  // Records how many labels each call would print and reports success, because push returns the
  // new length, which is above 0.
  vi.mocked(printFnskuLabels).mockImplementation(({ length }) => printed.push(length) > 0);
  for (const units of ["3", "1", "4"]) await page.retype(`${page.sku} in box 1`, `${units}{Tab}`);
  // The first entry prints 3 labels. Going down to 1 prints none, and going up to 4 prints just
  // the one that is missing, 4 − 3, because three were printed before.
  expect(printed).toEqual([3, 1]);
});

test("saves an edited box after a product in it has been removed", async () => {
  const page = await openPlan("Weekend");
  const [kept, removed] = page.plan.items.map(({ seller_sku }) => seller_sku) as [string, string];
  const box = { length: 12, width: 10, height: 8, weight: 5, contents: { [kept]: 1, [removed]: 2 } };
  await page.callService(`PUT ${page.path}/boxes`, {
    boxes: [box],
    expected_revision: (await page.fetchPlan()).boxes_revision,
  });
  await act(() => page.cache.invalidateQueries());
  // Keeps the removal of the product unfinished while the box is edited.
  const removal = page.holdResponse("DELETE */items/*");
  await page.press(new RegExp(`^Remove.*${removed}`));
  await page.press("Continue to packing");
  // Typing without selecting the text first adds to it, so the weight 5 becomes 57.
  await page.user.type(getField("Weight of box 1"), "7");
  await page.advanceTime(700);
  // The box save has to wait for the removal, even though the usual pause is over.
  expect(page.getRequests(SAVES)).toEqual([]);
  await removal.release();
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "57", contents: { [kept]: 1 } }]);
  // The 2 units are still physically in the box, so the user is told to take them out.
  screen.getByText(`Take 2 units of ${removed} out of box 1.`);
});

test("says which units to take out when a colleague removes a product, until it is added again", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }]);
  const { id, seller_sku } = page.plan.items[1]!;
  await page.retype(`${seller_sku} in box 2`, "3");
  await page.callService(`DELETE ${page.path}/items/${id}`);
  await page.advanceTime(700);
  expect(page.getToasts()).toEqual([`${seller_sku} is no longer in “${page.plan.name}”`]);
  screen.getByText(`Take 3 units of ${seller_sku} out of box 2.`);

  await page.callService(`DELETE ${page.path}/items/${page.plan.items[0]!.id}`);
  await page.advanceTime(45_000);
  // The second removal extends the existing message instead of adding another.
  expect(page.getToasts()).toEqual([`${seller_sku}, ${page.sku} are no longer in “${page.plan.name}”`]);

  const addAgain = (seller_sku: string) =>
    page.callService(`POST ${page.path}/items`, [{ seller_sku, quantity: 3 }]);
  await addAgain(seller_sku);
  await page.advanceTime(45_000);
  // A product that is added again disappears from the message, which goes away once no product is
  // left in it.
  expect(page.getToasts()).toEqual([`${page.sku} is no longer in “${page.plan.name}”`]);
  await addAgain(page.sku);
  await page.advanceTime(45_000);
  expect(page.getToasts()).toEqual([]);
});

test("keeps the message about a removed product until it is closed", async () => {
  const page = await openBoxes([{}, { contents: {} }, { weight: 6 }]);
  const removed = page.plan.items[0]!;
  await page.callService(`DELETE ${page.path}/items/${removed.id}`);
  await page.advanceTime(45_000);
  // Ten more minutes must not close the message.
  await page.advanceTime(600_000);
  expect(page.getToasts()).toEqual([`${page.sku} is no longer in “${page.plan.name}”`]);
  // By default each box holds one unit of the first product. Box 2 was made empty, so 2 units
  // remain in boxes 1 and 3.
  screen.getByText(`Take 2 units of ${page.sku} out of boxes 1, 3.`);
});

test("removes only one box when Enter is pressed again", async () => {
  const page = await openBoxes([{ weight: 5 }, { weight: 6 }, { weight: 7 }]);
  screen.getByRole("button", { name: "Remove box 1" }).focus();
  // The first Enter removes box 1 and moves the focus to the checkbox of the new box 1. If the
  // focus went to the next Remove button, the later Enter keys would remove more boxes.
  await page.user.keyboard("{Enter}{Enter}X001ABC{Enter}");
  expect(getRowNames()).toEqual(["Box 1", "Box 2"]);
  expect(document.activeElement).toBe(getField("Select box 1"));
});

/** Sends the boxes to Amazon, as a colleague would on another computer. */
async function sendBoxes({ callService, path }: Awaited<ReturnType<typeof openPlan>>) {
  // Creating the shipment returns the packing options, and the second call picks the first of
  // them.
  const { plan } = await callService<AmazonStepResponse>(`POST ${path}/amazon/create`);
  await callService(`POST ${path}/amazon/packing`, { option_id: plan.packing_options[0]?.packingOptionId });
}

test("only offers to discard box edits after a colleague has sent the boxes", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  const { value } = getField("Weight of box 1");
  await page.user.type(getField("Weight of box 1"), "1");
  await sendBoxes(page);
  await page.advanceTime(700);
  page.main.getByText("Choose placement");
  // Sent boxes can't be edited anymore, so saving them again isn't offered. queryByRole is used
  // because it returns null for a missing button, where getByRole would throw.
  expect(screen.queryByRole("button", { name: "Retry" })).toBeNull();
  await page.press("Discard my changes");
  expect(getField("Weight of box 1").value).toBe(value);
  screen.getByText("Saved");
});

test("doesn't send a draft with unsaved boxes, but deletes it without asking about them", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  // Without a number of times, the fault applies to each box save until it is cleared.
  page.control.fault({ path: `${page.path}/boxes`, status: 500 });
  await page.user.type(getField("Weight of box 1"), "1");
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  expect(page.getToasts()).toEqual(["The boxes aren't saved yet: retry or discard first."]);
  // The message alone wouldn't prove that nothing was sent, so the requests are checked too.
  expect(page.getRequests("POST */create")).toEqual([]);
  await page.press("Back to boxes", 1);
  screen.getByRole("button", { name: "Retry" });

  await page.press("More shipment actions");
  await page.user.click(screen.getByRole("menuitem", { name: "Delete draft" }));
  await page.press("Delete the draft");
  // Reaching the list without another question shows that the unsaved boxes didn't block the
  // deletion.
  expect(page.getAddress()).toBe("/shipments");
});

test("saves pending edits in the plan's workspace after switching to another", async () => {
  const page = await openBoxes([{}]);
  await page.retype("Weight of box 1", "6");
  // The workspace changes before the pause is over, so the edit is still waiting. It has to be
  // saved to the workspace it was made in, not the one just chosen.
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.waitUntilSettled();
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "6" }]);
});

test("only mentions boxes that couldn't be saved in their own workspace", async () => {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503 });
  await page.retype("Weight of box 1", "6");
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.waitUntilSettled();
  // The other workspace shows nothing about the failed save. The message appears after switching
  // back.
  expect(page.getToasts()).toEqual([]);
  act(() => chooseWorkspace(WORKSPACES.live.id));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Your last changes to the boxes may not be saved"]);
  await page.press("Open the shipment");
  expect(page.getAddress()).toBe(page.path);
});

test("saves boxes from before an outage on the next visit", async () => {
  const page = await openBoxes([{}]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503 });
  await page.retype("Weight of box 1", "6");
  await page.go("/shipments");
  page.control.clearFaults();
  await page.go(`${page.path}?step=pack`);
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "6" }]);
  // Boxes that couldn't be saved are kept in localStorage under a key that contains "unsent". Once
  // they are saved, the entry must be gone.
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("warns if unsaved boxes are outdated because a colleague has sent the plan", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  page.control.fault({ path: `${page.path}/boxes`, status: 503 });
  await page.user.type(getField("Weight of box 1"), "1");
  await page.go("/calculator");
  page.control.clearFaults();
  await sendBoxes(page);
  // Forces the next visit to load the plan anew, so that the kept boxes meet a plan that has
  // already been sent.
  page.cache.clear();
  await page.go(`${page.path}?step=pack`);
  expect(page.getToasts()).toContain("Your last changes to the boxes may not be saved");
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

/** Types a weight and closes the window before the response arrives. */
async function closeWhileTyping(page: Awaited<ReturnType<typeof openBoxes>>, weight: string) {
  const save = page.holdResponse(SAVES);
  await page.retype("Weight of box 1", weight);
  // Simulates closing the window. The event is cancelable, as a real one is, so that handlers can
  // ask the user to stay.
  act(() => void window.dispatchEvent(new Event("beforeunload", { cancelable: true })));
  // Copies the storage as it is at the moment of closing. The response then arrives and may change
  // it, so the copy is written back at the end, as if the page had never seen the answer.
  const kept = { ...localStorage };
  await save.release();
  await page.go("/calculator");
  page.cache.clear();
  Object.assign(localStorage, kept);
}

test("doesn't overwrite a colleague's boxes with a save from before the window was closed", async () => {
  const page = await openBoxes([{}, {}]);
  await closeWhileTyping(page, "6");
  // The colleague's version contains the user's 6 and changes box 2. The kept boxes are now older
  // than this and must not undo the 9.
  await page.put([{ weight: 6 }, { weight: 9 }]);
  await page.go(`${page.path}?step=pack`);
  screen.getByText("Saved");
  expect([1, 2].map((box) => getField(`Weight of box ${box}`).value)).toEqual(["6", "9"]);
  // The weights are numbers, as put sent them. A save by the page would have stored text.
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: 6 }, { weight: 9 }]);
});

test("replaces the boxes named in the dialog with case-pack boxes, and can undo it", async () => {
  const page = await openBoxes([{}, { weight: 7 }]);
  await page.press("Case-pack boxes");
  screen.getByText("This removes boxes 1, 2 (2 units packed by hand). You can undo it right after.");
  // Changes the boxes while the dialog is open. Its first button named two boxes, so pressing it
  // must not remove others; the dialog then asks again about the one box there is now.
  await page.put([{ weight: 9 }]);
  await page.press("Replace 2 boxes");
  const slow = page.holdResponse("POST */case-pack");
  await page.press("Replace 1 boxes");
  // The fields are locked while the boxes are being replaced, so no edit can get lost.
  expect(getField("Weight of box 1").disabled).toBe(true);
  await slow.release();
  expect(getField("Weight of box 1").value).toBe("22");
  act(() => screen.getByText("Undo").click());
  await page.advanceTime(700);
  // Undo restores the colleague's box, which was the one replaced, and not the two from the first
  // dialog.
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "9" }]);
});

/** Leaves the page with boxes that couldn't be saved. */
async function leaveBoxes() {
  const page = await openBoxes([{}]);
  // The pattern covers the requests for the plan as well as those for its boxes.
  page.control.fault({ path: `${page.path}*`, status: 503 });
  await page.retype("Weight of box 1", "6");
  await page.advanceTime(700);
  await page.go("/calculator");
  await page.advanceTime(RETRY_INTERVAL_MS);
  // The retry has failed too, so the boxes must still be kept for later. The faults are cleared
  // afterwards, and callers continue with a working service.
  expect(Object.keys(localStorage).join()).toContain("unsent");
  page.control.clearFaults();
  return page;
}

test("saves boxes automatically after an outage", async () => {
  const page = await openBoxes([{}]);
  // Only the first save fails. The next attempt comes from the retry timer, without a click.
  page.control.fault({ path: `${page.path}/boxes`, status: 503, times: 1 });
  await page.retype("Weight of box 1", "6");
  await page.advanceTime(700);
  screen.getByText("Not saved");
  await page.advanceTime(RETRY_INTERVAL_MS);
  screen.getByText("Saved");
});

test("links to the shipment with unsaved boxes, which then saves them", async () => {
  const page = await leaveBoxes();
  // The service still has the old weight, a number, until the shipment is opened.
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: 5 }]);
  await page.press("Open the shipment");
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "6" }]);
  expect(page.getToasts()).toEqual([]);
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("shows a message about unsaved boxes after a restart", async () => {
  const { path, close } = await leaveBoxes();
  // Closes the page and opens a new one, so what was kept in localStorage is all that can bring
  // the message back.
  close();
  const page = await openPage("/calculator");
  await page.press("Open the shipment");
  expect(page.getAddress()).toContain(path);
});

test("closes the message about unsaved boxes if they were saved after all", async () => {
  const page = await openBoxes([{}]);
  // The service stores the boxes first and fails afterwards, so the page wrongly assumes that they
  // weren't saved.
  page.control.fault({ path: `${page.path}/boxes`, status: 503, afterwards: true, times: 1 });
  await page.retype("Weight of box 1", "6");
  await page.go("/calculator");
  expect(page.getToasts()).toHaveLength(1);
  await page.go(`${page.path}?step=pack`);
  await page.advanceTime(500);
  // The visit finds the boxes already stored, so the message no longer applies.
  expect(page.getToasts()).toEqual([]);
});

test("asks the user to choose if a colleague has changed the unsaved boxes", async () => {
  const page = await leaveBoxes();
  // Both sides have changed the weight of the same box, 6 against 9, so the user has to decide.
  await page.put([{ weight: 9 }]);
  await page.press("Open the shipment");
  await page.press("Continue to packing");
  await page.press(/^Keep mine/);
  expect((await page.fetchPlan()).boxes).toMatchObject([{ weight: "6" }]);
});

test("forgets unsaved boxes once their plan is deleted", async () => {
  const page = await leaveBoxes();
  await page.callService(`DELETE ${page.path}`);
  // Opening the link shows that the plan is gone, and the kept boxes have no place left to be
  // saved.
  await page.press("Open the shipment");
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("merges a box added during an outage with a colleague's boxes", async () => {
  const page = await openBoxes([{ weight: 5 }]);
  page.control.fault({ path: `${page.path}/boxes`, status: 503, times: 1 });
  await page.press("Add box");
  await page.retype("Weight of box 2", "6");
  await page.advanceTime(700);
  screen.getByText("Not saved");
  // The colleague changes box 1 while the user's new box 2 is waiting. The changes don't overlap,
  // so the retry can merge them into 9 and 6 without asking.
  await page.put([{ weight: 9 }]);
  await page.advanceTime(RETRY_INTERVAL_MS);
  screen.getByText("Saved");
  expect((await page.fetchPlan()).boxes.map(({ weight }) => Number(weight))).toEqual([9, 6]);
});
