/*
 * Tests the confirm step through the rendered page: from sending a draft to Amazon, through
 * placement and transport, to labels, tracking and printing. Each test opens a sample plan,
 * presses buttons as a user would, and then checks the requests that were sent, the toasts or the
 * stored plan. Responses can be held, lost or replaced by faults, which makes the order of slow
 * saves and sends predictable. Changes made behind the page's back go through the service or
 * straight into the query cache, and the test must then wait for the page to settle.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { shipmentKeys } from "#core/api/operations/shipments.ts";
import { getStoredPlans } from "#service/areas/shipments/plans.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { getField, openPlan } from "#testing/open-plan.ts";
import { signInAgain } from "#testing/sign-in-again.ts";
import { boxesFromServer } from "../box.ts";
import { packingListHtml } from "../labels/packing-list.ts";

// Some tests replace `window.open`, which would otherwise leak into the tests after them.
afterEach(() => vi.unstubAllGlobals());

/**
 * The type is taken from the third parameter of `openPlan`, so the accepted roles and workspaces
 * can't drift apart from it.
 */
const openReadyPlan = (opening?: Parameters<typeof openPlan>[2]) =>
  openPlan("Best sellers", "?step=confirm", opening);
const getButton = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });

test("takes a draft all the way to labels and tracking, sending each step once", async () => {
  const page = await openReadyPlan();
  // The double-click must create only one plan. The list of sent steps below would contain
  // `create` twice otherwise.
  await page.user.dblClick(getButton("Send to Amazon"));
  await page.waitUntilSettled();
  await page.press("Confirm and send boxes");
  await page.press("Choose this placement");
  await page.press("Confirm placement");
  await page.press("Get transportation options");
  await page.user.click(getField(/^FedEx/));
  await page.press("Get delivery windows");
  await page.press(/· available/);
  await page.press("Review and confirm transportation");
  await page.press("Confirm transportation");
  await page.press("Get box labels");
  // The spaces around the number test the trimming, and Enter must move the focus to the next box
  // instead of submitting.
  await page.user.type(getField(/^Box 1 · FBA/), " 1Z9 {Enter}");
  expect(document.activeElement).toBe(getField(/^Box 2 · FBA/));
  await page.press("Send tracking");

  const sent = page.getRequests("POST */amazon/*");
  // Joining the last path segments checks the order and the number of requests at once, so a
  // repeated or missing step fails here.
  expect(sent.map(({ path }) => path.split("/").at(-1)).join(" ")).toBe(
    "create packing placement transport-options delivery-windows delivery-window transport labels tracking",
  );
  // Index 3 is `transport-options` in the list above. Parcels are sent with an empty pallet list
  // and no freight class.
  expect(sent[3]?.body).toEqual({
    mode: "SPD",
    ready_to_ship: "2026-03-12",
    contact: { name: "Shipping desk", phoneNumber: "614-555-0142", email: null },
    pallets: [],
    freight_class: null,
    declared_value: null,
  });
  expect(sent.at(-1)?.body).toMatchObject({ spd: [{ tracking_id: "1Z9" }] });
  page.main.getByText("in transit");
  page.main.getByText("Ready Mar 12, 2026");
  page.main.getByText(/^Delivery window Mar \d+, 2026 – /);

  // This number stays unsent while the test switches steps, tries to leave the page and signs in
  // again. It must survive all three.
  await page.user.type(getField(/^Box 2 · FBA/), "1Z8");
  await page.press(/^2/);
  await page.press(/^3/);
  expect([getField(/^Box 1 · FBA/).value, getField(/^Box 2 · FBA/).value]).toEqual(["1Z9", "1Z8"]);
  await page.go("/shipments");
  // Leaving is held up by a prompt that names the unsaved changes, and “Keep editing” stays on the
  // page.
  screen.getByText(/unsaved changes to the tracking numbers of FBA/);
  await page.press("Keep editing");
  await signInAgain(page);
  expect(getField(/^Box 2 · FBA/).value).toBe("1Z8");

  // The first number isn't sent again, because a colleague may have corrected it.
  await page.press("Send tracking");
  expect(page.getRequests("POST */tracking").at(-1)?.body).toMatchObject({ spd: [{ tracking_id: "1Z8" }] });
});

/** Opens a plan with two shipments of seven boxes each, which still need tracking numbers. */
async function openParcels() {
  const page = await openPlan("Seasonal", "?step=confirm");
  const workspace = page.control.service.workspaces.get(WORKSPACES.live.id)!;
  // This is the service's own plan, not a copy from the page, so changing it acts like a change on
  // the server.
  const plan = getStoredPlans(workspace).get(page.plan.id)!;
  const [box] = plan.boxes;
  plan.stage = "confirmed";
  // All 14 boxes copy the first one. Boxes 1 to 7 belong to the first shipment and 8 to 14 to the
  // second, so scanning has to cross from one form to the other.
  plan.boxes = Array.from({ length: 14 }, (_, index) => ({
    ...box!,
    shipment_id: plan.shipments[index < 7 ? 0 : 1]!.id,
    amazon_box_id: `FBA1U${index + 1}`,
  }));
  // The page still shows the plan it loaded before the change, so it has to fetch it again.
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  return Object.assign(page, {
    getNumbers: () => screen.getAllByLabelText<HTMLInputElement>(/^Box \d+ · FBA/).map(({ value }) => value),
    // Types into whichever field has the focus, like a real scanner. A test must therefore click
    // the first field itself.
    scan: (...codes: string[]) => page.user.keyboard(codes.map((code) => `${code}{Enter}`).join("")),
  });
}

test("puts each scanned number in its box, even after a double scan or a scan of Amazon's label", async () => {
  const page = await openParcels();
  const numbers = Array.from({ length: 14 }, (_, index) => `1Z${index + 10}`);
  await page.user.click(getField("Box 1 · FBA1U1"));
  // Eight scans fill boxes 1 to 8 and move the focus to box 9. The repeated eighth number lands
  // there and triggers the warning.
  await page.scan(...numbers.slice(0, 8), numbers[7]!);
  screen.getByRole("textbox", { name: /^Box 9/, description: "Box 8 already has this number." });
  // The rejected text is selected, so this scan replaces it instead of being appended. It is wrong
  // as well, and is selected in turn.
  await page.scan("FBA1U9");
  screen.getByRole("textbox", { name: /^Box 9/, description: /^This is Amazon's box label/ });
  // The first of these six numbers replaces the label in box 9, and the others fill boxes 10 to
  // 14. No empty field is left then, so the field loses the focus and the repeated last scan
  // changes nothing.
  await page.scan(...numbers.slice(8), numbers[13]!);
  expect(page.getNumbers()).toEqual(numbers);
  expect(screen.queryAllByRole("alert")).toEqual([]);
  // None of the Enter presses may have submitted a form.
  expect(page.getRequests("POST */tracking")).toEqual([]);

  // Each shipment has its own form and button, so it takes two sends to store all 14 numbers.
  await page.press("Send tracking");
  await page.press("Send tracking", 1);
  expect((await page.fetchPlan()).boxes.map((box) => box.tracking_id)).toEqual(numbers);
});

test("skips boxes that already have a number after a correction", async () => {
  const page = await openParcels();
  await page.user.click(getField(/^Box 1 /));
  await page.scan("1Z10", "1Z11", "1Z12");
  // Selecting everything first replaces "1Z10". Boxes 2 and 3 are already filled, so Enter jumps
  // from box 1 to box 4, where "1Z13" goes.
  await page.user.type(getField(/^Box 1 /), "{Control>}a{/Control}1Z9{Enter}1Z13{Enter}");
  expect(page.getNumbers().slice(0, 5)).toEqual(["1Z9", "1Z11", "1Z12", "1Z13", ""]);
});

test("accepts one tracking number for several boxes, but not Amazon's box ID", async () => {
  const page = await openParcels();
  await page.user.type(getField(/^Box 1 /), "1Z9");
  // A repeated number only causes a warning. It can still be sent, because one tracking number may
  // cover several boxes.
  await page.user.type(getField(/^Box 2 /), "1Z9{Enter}");
  // This is the ID of box 14, which belongs to the other shipment, so the check can't be limited
  // to the box's own ID.
  await page.user.type(getField(/^Box 3 /), "FBA1U14");
  await page.press("Send tracking");
  expect(page.getToasts()).toEqual(["FBA1U14 is Amazon's box ID. Enter the carrier's tracking number."]);
  await page.user.clear(getField(/^Box 3 /));
  await page.press("Send tracking");
  // Once box 3 is cleared, both copies of "1Z9" are stored and box 3 stays without a number.
  expect((await page.fetchPlan()).boxes.map((box) => box.tracking_id).slice(0, 3)).toEqual([
    "1Z9",
    "1Z9",
    null,
  ]);
});

test("doesn't send a plan while its ship-from address has unsaved changes", async () => {
  const page = await openReadyPlan();
  await page.press("Change");
  await page.user.type(getField(/^City/), " Heights");
  // The address was changed but not saved, so this press must only show a toast. The same button
  // works after saving.
  await page.press("Send to Amazon");
  expect(page.getRequests("POST */amazon/create")).toEqual([]);
  expect(page.getToasts().at(-1)).toContain("unsaved changes to this address, so nothing was sent");

  await page.press("Save address");
  await page.press("Send to Amazon");
  expect(page.getRequests("POST */amazon/create")).toHaveLength(1);
});

test("warns about an impossible weight before sending, but doesn't prevent it", async () => {
  const page = await openReadyPlan();
  const { boxes, boxes_revision: expected_revision } = page.plan;
  const light = boxes.map((box) => ({ ...box, weight: 0.1 }));
  // The weights are written past the page, using the revision it loaded. The page learns about
  // them only through the invalidation below.
  await page.callService(`PUT ${page.path}/boxes`, { boxes: light, expected_revision });
  await act(() => page.cache.invalidateQueries());
  page.main.getByText(/the products alone weigh more than the weight entered/);
  // The warning is advice only: the button has to stay enabled.
  expect(getButton("Send to Amazon").disabled).toBe(false);
});

test("waits for the boxes to be saved before sending a plan", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  // The response must be held before typing starts the save, or the save could finish before the
  // send is pressed.
  const save = page.holdResponse("PUT */boxes");
  await page.user.type(getField("Weight of box 1"), "1");
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  // The press isn't dropped while the save is pending. It waits, and exactly one request follows
  // once the save is released.
  expect(page.getRequests("POST */amazon/*")).toEqual([]);
  await save.release();
  expect(page.getRequests("POST */amazon/*")).toHaveLength(1);
});

test("doesn't send a plan if the last save of its boxes got no response", async () => {
  const page = await openPlan("Best sellers", "?step=pack");
  const save = page.holdResponse("PUT */boxes");
  await page.user.type(getField("Weight of box 1"), "1");
  page.control.fault({ path: `${page.path}/boxes`, status: 500 });
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  // The response is lost instead of released, so the page can't tell whether the boxes were
  // stored. The waiting send must be given up, with a toast that says why.
  await save.lose();
  expect(page.getToasts()).toEqual(["The boxes aren't saved yet: retry or discard first."]);
  expect(page.getRequests("POST */amazon/*")).toEqual([]);
});

test("keeps the settings open when a slow cancellation finishes", async () => {
  const page = await openReadyPlan();
  await page.press("Send to Amazon");
  await page.press("More shipment actions");
  await page.user.click(screen.getByText("Cancel plan"));
  const cancelled = page.holdResponse("POST */amazon/cancel");
  await page.press("Cancel the plan");
  // Escape closes the cancellation dialog while its request is still running. The settings opened
  // next must not be closed when that request finishes.
  await page.user.keyboard("{Escape}");
  await page.press("Settings");
  await cancelled.release();
  screen.getByRole("dialog", { name: /settings/i });
});

test.each([
  [{ role: "analyst" }, "An admin or the owner sends shipments to Amazon"],
  [
    { workspace: "demo" },
    "Amazon actions need your own seller account: a Demo Workspace can draft shipments but not send them",
  ],
] as const)("disables sending for %j", async (opening, title) => {
  await openReadyPlan(opening);
  // The button's title gives the reason, so it is checked together with the disabled state.
  expect(getButton("Send to Amazon")).toMatchObject({ disabled: true, title });
});

test("asks the user whether Amazon created the plan if the outcome is unknown", async () => {
  const page = await openReadyPlan();
  // Both sends end with an unknown outcome, so the test can give each answer once: first that no
  // plan was created, which allows sending again, then that the listed plan is the user's own.
  page.control.flip({ amazon: ["unknown", "unknown", "accepted"] });
  await page.press("Send to Amazon");
  await page.press("No plan was created");
  await page.press("Confirm, and allow sending again");
  await page.press("Send to Amazon");
  screen.getByText("Unnamed plan");
  await page.press("This is my plan");
  await page.press("Attach it");
  // Attaching the plan continues at the packing choice, just as a successful send would.
  page.main.getByRole("heading", { name: "Choose how Amazon groups your products" });
});

test("reports steps that Amazon refuses, denies or is still processing, and doesn't resend them", async () => {
  const page = await openPlan("Wholesale");
  // The outcomes are used up in this order. The first two presses hit the same missing permission,
  // and must leave one toast instead of two.
  page.control.flip({ amazon: ["permission_missing", "permission_missing", "refused", "in_progress"] });
  await page.press("Confirm and send boxes");
  await page.press("Confirm and send boxes");
  expect(page.getToasts()).toEqual([expect.stringContaining("your app needs the Amazon Fulfillment role")]);
  await page.press("Confirm and send boxes");
  page.main.getByText(/^FBA_INB_0182: /);
  await page.press("Confirm and send boxes");
  // While Amazon is still processing the step, refreshing asks for its status and shows a message
  // instead of an error.
  await page.press("Refresh status");
  page.main.getByText("Amazon is still working on the packing choice.");
  await page.press("Confirm and send boxes");
  await page.press("Refresh status");
  page.main.getByText("Lowest fee");
  // The headers become strings because a Set compares objects by identity, which would count equal
  // headers separately. The button was pressed five times, but there may be only four different
  // sets of headers.
  expect(new Set(page.getRequests("POST */packing").map(({ headers }) => JSON.stringify(headers))).size).toBe(
    4,
  );
});

test("closes a refusal once it has been corrected in another step", async () => {
  const page = await openPlan("Wholesale");
  const refusal = "Box 1 holds products of two packing groups.";
  // The fault applies once, so the second attempt gets through without any change to the boxes.
  page.control.fault({
    path: "/shipments/*",
    method: "POST",
    status: 422,
    body: { detail: refusal },
    times: 1,
  });
  await page.press("Confirm and send boxes");
  await page.press(/^2/);
  // The refusal must stay visible in the other step, because that is where the user corrects the
  // problem. It goes away when the next attempt succeeds.
  expect(page.getToasts()).toEqual([refusal]);
  await page.press(/^3/);
  await page.press("Confirm and send boxes");
  expect(page.getToasts()).not.toContain(refusal);
});

test("shows the plan's new stage even if the response was lost", async () => {
  const page = await openReadyPlan();
  const lost = page.holdResponse("POST */create");
  await page.press("Send to Amazon");
  // The service has created the plan, but the page never gets the answer. It has to find the new
  // stage itself, without sending `create` again.
  await lost.lose();
  page.main.getByText("Choose packing");
  expect(page.getRequests("POST */create")).toHaveLength(1);
});

test("requests quotes for the pallets, and drops a choice once its option is gone", async () => {
  const page = await openPlan("Seasonal");
  await page.user.click(getField(/^Less than truckload/));
  await page.press("Get transportation options");
  expect(page.getRequests("POST */transport-options")[0]?.body).toMatchObject({
    freight_class: "FC_125",
    pallets: [{ quantity: "1", weight: "500", stackable: true, dimension_unit: "IN", weight_unit: "LB" }],
  });
  // Each shipment has its own radio group, so the loop chooses this carrier for both of them.
  for (const radio of screen.getAllByLabelText(/^Amazon Freight/)) await page.user.click(radio);
  await page.press("Review and confirm transportation");
  screen.getByText(/for 2 shipments, quoted \$\d+\.\d\d in all\./);
  await page.press("Keep as is");

  const weight = getField("Pallet 1 weight");
  // The quotes were made for a weight of 500. With 900 they no longer match, so the dialog asks
  // for new options and confirming sends nothing.
  await page.user.type(weight, "{Control>}a{/Control}900");
  await page.press("Review and confirm transportation");
  screen.getByText(/Get new transportation options first\.$/);
  await page.press("Confirm transportation");
  await page.press("Keep as is");
  // "500.0" equals the quoted "500" as a number, so the earlier quotes are valid again. A
  // comparison of the texts would reject them.
  await page.user.type(weight, "{Control>}a{/Control}500.0");
  await page.press("Review and confirm transportation");
  screen.getByText(/for 2 shipments, quoted/);
  await page.press("Keep as is");

  // New options replace the old ones, so the earlier choices no longer exist and the user must
  // choose again.
  await page.press("Get transportation options");
  await page.press("Review and confirm transportation");
  await page.press("Confirm transportation");
  screen.getByText("Choose a carrier for every shipment first.");
  // This pattern doesn't match `transport-options`, which was requested twice. No transport may
  // have been confirmed by any of the attempts.
  expect(page.getRequests("POST */transport")).toEqual([]);
});

test("takes over the freight details of a colleague's quote, but keeps what was typed here", async () => {
  const page = await openPlan("Seasonal");
  await page.user.type(getField(/^Contact name/), " B");
  // Read after typing, so this is the unsaved text that must survive the colleague's quote.
  const { value } = getField(/^Contact name/);
  // Calling the service directly stands for a colleague who requests quotes in another session.
  await page.callService(`POST ${page.path}/amazon/transport-options`, {
    mode: "LTL",
    ready_to_ship: "2026-03-20",
    contact: { name: "Cy", phoneNumber: "614-555-0199", email: null },
    pallets: [{ quantity: "3", length: "48", width: "40", height: "50", weight: "500", stackable: true }],
    freight_class: "FC_70",
    declared_value: null,
  });
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  // These fields weren't edited here, so they take the colleague's values. The contact name was,
  // so it keeps the typed text.
  expect([getField("Pallet 1 quantity").value, getField(/^Contact phone/).value]).toEqual([
    "3",
    "614-555-0199",
  ]);
  expect(getField(/^Contact name/).value).toBe(value);
  await page.press("Get transportation options");
  // The shipping mode and date come from the colleague's quote too, although nobody chose them on
  // this page.
  expect(page.getRequests("POST */transport-options")[0]?.body).toMatchObject({
    mode: "LTL",
    ready_to_ship: "2026-03-20",
  });
});

test("shows the same warehouse for a box on its card, on the packing list and in the plan", async () => {
  const page = await openPlan("Seasonal");
  await page.press("Get transportation options");
  for (const radio of screen.getAllByLabelText(/^UPS/)) await page.user.click(radio);
  await page.press("Review and confirm transportation");
  await page.press("Confirm transportation");

  const plan = await page.fetchPlan();
  // The expected warehouse of each box, in box order. The packing list and the cards are both
  // compared with this list.
  const stored = plan.boxes.map(
    ({ shipment_id }) => plan.shipments.find(({ id }) => id === shipment_id)?.destination_fc,
  );
  // Makes sure that the boxes go to two different warehouses. With only one, a mix-up would go
  // unnoticed.
  expect(new Set(stored).size).toBe(2);
  const list = packingListHtml(plan, boxesFromServer(plan.boxes));
  expect([...list.matchAll(/To (\w+) · FBA/g)].map(([, warehouse]) => warehouse)).toEqual(stored);
  const onCards = page.main.getAllByRole("article").flatMap(({ textContent }) => {
    // A card covers a range of boxes, so its warehouse is repeated for each: “Boxes 3–5” gives 5 -
    // 3 + 1 = 3 entries. A card without this text gives NaN as the length, and `Array` throws.
    const [, warehouse, first, last] = /To (\w+) .*Boxes (\d+)–(\d+)/.exec(textContent) ?? [];
    return Array(Number(last) - Number(first) + 1).fill(warehouse);
  });
  expect(onCards).toEqual(stored);
});

test("chooses the thermal label format for each shipment's carrier", async () => {
  const page = await openPlan("Seasonal");
  // Matched to the shipments by position: the first uses Amazon's partnered carrier, the second
  // the seller's own.
  const solutions = ["AMAZON_PARTNERED_CARRIER", "USE_YOUR_OWN_CARRIER"];
  // Writing to the cache changes only what the page shows. The service still has the old plan, so
  // refetching would undo this.
  act(() => {
    page.cache.setQueryData(shipmentKeys.plan(page.plan.id), {
      ...page.plan,
      stage: "confirmed",
      shipments: page.plan.shipments.map((it, i) => ({ ...it, shipping_solution: solutions[i] })),
    });
  });
  await page.waitUntilSettled();
  const getPaperSelects = () => screen.getAllByLabelText<HTMLSelectElement>("Box label paper");
  expect(getPaperSelects().map(({ value }) => value)).toEqual([
    "PackageLabel_Thermal",
    "PackageLabel_Thermal_NonPCP",
  ]);
  // The defaults differ by carrier, but a choice made by the user applies to both shipments.
  await page.user.selectOptions(getPaperSelects()[1]!, "PackageLabel_Letter_6");
  expect(getPaperSelects().map(({ value }) => value)).toEqual([
    "PackageLabel_Letter_6",
    "PackageLabel_Letter_6",
  ]);
});

test("names a box whose contents don't fit in a 2D barcode, and prints the others", async () => {
  const page = await openPlan("Restock");
  const [box] = page.plan.boxes;
  // The first box gets 4 × 900 = 3600 characters, which is too much for one barcode. The other two
  // fit, so the button counts 2.
  const boxes = ["AMZN".repeat(900), "AMZN", "AMZN"].map((content_2d, index) => ({
    ...box!,
    id: `box-${index}`,
    number: index + 1,
    content_2d,
  }));
  act(() => {
    page.cache.setQueryData(shipmentKeys.plan(page.plan.id), {
      ...page.plan,
      boxes,
      box_content_source: "BARCODE_2D",
    });
  });
  await page.waitUntilSettled();
  getButton("Print 2D box content labels (2)");
  screen.getByText(/^Box 1: Too much data/);
});

test("disables freight and tracking fields for users who can't send to Amazon", async () => {
  const page = await openPlan("Seasonal", "", { role: "analyst" });
  // The value is read first, because the field already has text that typing must not change.
  const { value } = getField(/^Contact name/);
  await page.user.type(getField(/^Contact name/), "x");
  expect(getField(/^Contact name/).value).toBe(value);

  // Tracking fields need a confirmed plan and boxes with Amazon's IDs, so both are put into the
  // cache.
  act(() => {
    page.cache.setQueryData(shipmentKeys.plan(page.plan.id), {
      ...page.plan,
      stage: "confirmed",
      boxes: page.plan.boxes.map((box) => ({ ...box, amazon_box_id: `U${box.number}` })),
    });
  });
  await page.waitUntilSettled();
  await page.user.type(getField("Box 1 · U1"), "1Z9");
  expect(getField("Box 1 · U1").value).toBe("");
});

test("opens a document's window right away, and closes it if the download fails", async () => {
  const page = await openPlan("Restock");
  const close = vi.fn();
  vi.stubGlobal(
    "open",
    vi.fn(() => ({ close })),
  );
  // The download is held so that the next check can prove that the window opens before any data
  // arrives. Browsers may block a window that opens long after the click.
  const answer = page.holdResponse("GET */labels.pdf");
  await page.press("Open to print");
  expect(window.open).toHaveBeenCalledOnce();
  await answer.lose();
  // Closing happens some time after the response is lost, so the check is repeated until it
  // passes.
  await expect.poll(() => close).toHaveBeenCalledOnce();
});

test("lets the user save a document as long as its window is open", async () => {
  const page = await openPlan("Restock");
  // A minimal window: `closed` is changed by hand below, and `location.replace` shows when the
  // document has been loaded into it.
  const viewer = { closed: false, location: { replace: vi.fn() } };
  vi.stubGlobal("open", () => viewer);
  const release = vi.spyOn(URL, "revokeObjectURL");
  await page.press("Open to print");
  await expect.poll(() => viewer.location.replace).toHaveBeenCalledOnce();
  // Ten minutes pass with the window open. Releasing the URL on a timer would break saving the
  // document from there.
  await page.advanceTime(10 * 60_000);
  expect(release).not.toHaveBeenCalled();
  // Once the window is closed, the URL must be released within a second, and only once, so that
  // the file doesn't stay in memory.
  viewer.closed = true;
  await page.advanceTime(1000);
  expect(release).toHaveBeenCalledOnce();
});

test("ignores the second click of a double-click from the previous stage", async () => {
  const page = await openPlan("Best sellers", "?step=confirm");
  await page.press("Send to Amazon");
  // A `detail` of 2 marks the second click of a double-click. It is fired directly, because after
  // the first click the next stage's button may appear under the pointer.
  fireEvent.click(screen.getAllByRole("button", { name: "Confirm and send boxes" })[0]!, { detail: 2 });
  await page.waitUntilSettled();
  expect(page.getRequests("POST */amazon/packing")).toEqual([]);
});

test("waits for a product to be removed before sending a shipment", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  // Held before the removal starts, so that the send is pressed while the product is still being
  // deleted.
  const removal = page.holdResponse("DELETE */items/*");
  await page.press(/^Remove/);
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  expect(page.getRequests("POST */amazon/*")).toEqual([]);
  await removal.release();
  // The waiting send goes out after the removal, and only once.
  expect(page.getRequests("POST */amazon/*")).toHaveLength(1);
});

test("doesn't send a shipment if the last choice couldn't be saved", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  page.control.fault({ path: "/shipments/*", method: "PATCH", status: 500, times: 1 });
  // The failure is held back too, so the user presses send before the page knows that the choice
  // wasn't saved. When it arrives, the waiting send must be dropped.
  const choice = page.holdResponse("PATCH */items/*");
  await page.press(/^Prep: /);
  await page.user.selectOptions(getField(/^Prep owner/), "AMAZON");
  await page.user.keyboard("{Escape}");
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  await choice.release();
  expect(page.getRequests("POST */amazon/*")).toEqual([]);
});
