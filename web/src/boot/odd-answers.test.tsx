/*
 * Tests that useless answers and failed requests cost the user no typed text, and that the page
 * recovers by itself afterwards. Most tests follow one path: open a page, type something, inject a
 * fault through `page.control`, let time pass, and compare what is on screen. `beginWork` and
 * `typeIn` prepare the typed text, and `failures` reads the alerts that the page shows.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { EXAMPLE } from "#service/world/products.ts";
import { type Opening, type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * The time that a page gets to ask again and recover once its faults are gone.
 */
const RECOVERY_MS = 10_000;
const DRAFT = "Which lamps sell";

/**
 * The assertion hides a possible null: the field is missing while the assistant is closed, which
 * `beginWork` checks for.
 */
const assistantField = () => document.querySelector<HTMLTextAreaElement>("#assistant-dock textarea")!;
const failures = () => [...document.querySelectorAll("[role=alert]")].map((it) => it.textContent);

/** Somebody with a stored search before them, who has begun to type in the page and beside it. */
async function beginWork({ before, ...opening }: Opening = {}): Promise<OpenPage> {
  const page = await openPage("/research?q=lamp", {
    ...opening,
    // The search is stored first and the caller's own setup runs second, so that a fault set there
    // can't spoil this request.
    async before(backstage) {
      await backstage.ask("POST /products/search", { q: "lamp", id_type: "AUTO" });
      await before?.(backstage);
    },
  });
  if (!assistantField()) await page.user.keyboard("{Control>}j{/Control}");
  await page.settled();
  fireEvent.change(assistantField(), { target: { value: DRAFT } });
  // The new text is typed but not submitted. The results on screen therefore still belong to
  // "lamp" while the field says "lamp shade".
  fireEvent.change(page.main.getByDisplayValue("lamp"), { target: { value: "lamp shade" } });
  return page;
}

/**
 * The cause is passed to each assertion, because this runs in a loop and a failure has to name the
 * path and the answer behind it.
 */
function expectWorkToGoOn(page: OpenPage, cause: string) {
  expect(failures(), cause).toEqual([]);
  expect(assistantField().value, cause).toBe(DRAFT);
  expect(page.main.queryByDisplayValue("lamp shade"), cause).not.toBeNull();
  expect(page.main.queryByText(/results? for “lamp”/), cause).not.toBeNull();
  expect(screen.queryAllByText("Harbor & Lane"), cause).not.toEqual([]);
}

/**
 * The first three are valid JSON without any useful member, and the last one isn't JSON at all.
 */
const NO_RECEIPTS = ["{}", "[]", "null", "<html>"];
const NONSENSE = [...NO_RECEIPTS, '{"odd":true}'];

test.each(["sleek", "aura"] as const)(
  "in %s any one request may be answered with nonsense: no text is lost, and all comes back",
  async (layout) => {
    const usual = await beginWork({ layout });
    // The paths come from an undisturbed run, so the test follows whatever the page really
    // requests. The set drops repeated requests.
    const paths = [...new Set(usual.sent("GET *").map(({ path }) => path))];
    // Guards against an empty list, with which the loop below would check nothing.
    expect(paths).toEqual(expect.arrayContaining(["/me", "/products/search"]));
    usual.close();

    for (const [index, path] of paths.entries()) {
      // The bodies take turns, so each path gets one of the five: index 0 gets "{}", index 4 the
      // odd object, and index 5 "{}" again.
      const body = NONSENSE[index % NONSENSE.length];
      const page = await beginWork({
        layout,
        before: ({ control }) => control.fault({ path, status: 200, body }),
      });
      page.control.clearFaults();
      await page.pass(RECOVERY_MS);
      expectWorkToGoOn(page, `${path} answered with ${body}`);
      page.close();
    }
  },
);

test("three minutes without the service take nothing away, and what failed meanwhile comes back", async () => {
  const page = await beginWork();
  // Stored while the service still answers, so that there are results for "mug" to show after the
  // outage.
  await page.ask("POST /products/search", { q: "mug", id_type: "AUTO" });
  page.control.fault({ path: "/*", status: 503 });
  // Makes the queries on screen read again at once, straight into the outage.
  await page.cache.invalidateQueries();
  await page.pass(180_000);
  expectWorkToGoOn(page, "during the outage");

  await page.go("/research?q=mug");
  const again = page.main.getByRole("button", { name: "Try again" });
  await page.pass(RECOVERY_MS);
  // It must still be the same button after further time in the outage. If the page swapped it for
  // a placeholder on each try, this element would have left the document.
  expect(again.isConnected).toBe(true);

  page.control.clearFaults();
  await page.pass(RECOVERY_MS);
  page.main.getByText(/results? for “mug”/);
  expect(assistantField().value).toBe(DRAFT);
});

const FORMS = [
  { address: "/leads", label: "Notes", text: "Ask for a case price" },
  { address: "/settings", label: "Max offers", text: "37" },
  { address: `/listings/new?asin=${EXAMPLE.asin}`, label: /^Price/, text: "21.37" },
];

/**
 * Opens a page and returns its field without typing yet, so each test decides whether the fault
 * comes before or after the typing. On /leads, a row has to be clicked first, because the field
 * belongs to a single lead. `field` searches again on each call and so finds a replaced element
 * too.
 */
async function typeIn({ address, label, text }: (typeof FORMS)[number]) {
  const page = await openPage(address);
  const lead = address === "/leads" && document.querySelector<HTMLElement>("tr[data-row-index]");
  if (lead) await page.user.click(lead);
  await page.settled();
  const field = () => screen.getByLabelText<HTMLInputElement>(label);
  return { page, field, type: () => fireEvent.change(field(), { target: { value: text } }) };
}

test.each(FORMS)(
  "what is typed in $address outlasts wrong members in each answer read anew",
  async (form) => {
    const { page, field, type } = await typeIn(form);
    // Keeps the element itself. If the form were mounted anew, the text might be restored, but
    // this element would no longer be connected.
    const typedIn = field();
    type();
    for (const path of new Set(page.sent("GET *").map(({ path }) => path))) {
      // Each fault spoils a single answer. The next reading of the same path gets a proper one, so
      // nothing has to be cleared here.
      page.control.fault({ path, method: "GET", status: 200, body: { odd: true }, times: 1 });
    }
    await page.cache.invalidateQueries();
    await page.pass(RECOVERY_MS);
    expect([typedIn.isConnected, typedIn.value, failures()]).toEqual([true, form.text, []]);
  },
);

test.each(FORMS)("what is typed in $address outlasts three minutes without the service", async (form) => {
  const { page, field, type } = await typeIn(form);
  // The outage starts before the typing, so whatever the form sends in response fails as well.
  page.control.fault({ path: "/*", status: 503 });
  type();
  await page.cache.invalidateQueries();
  await page.pass(180_000);
  expect(field().value).toBe(form.text);
  page.control.clearFaults();
  await page.pass(RECOVERY_MS);
  expect(field().value).toBe(form.text);
});

test.each([
  ["/", "/business/analytics", "your sales and profit"],
  ["/settings/sheets", "/sheets/targets", "your sheets"],
  ["/settings/workspace", "/organization/invitations", "the invitations"],
])("on %s a spoiled %s is named, and comes back by itself", async (address, path, thing) => {
  // The fault is in place before the page opens, so there is no earlier good answer to fall back
  // on.
  const page = await openPage(address, {
    before: ({ control }) => control.fault({ path, status: 200, body: { odd: true } }),
  });
  // Comparing the whole array also requires that there is exactly one alert.
  expect(failures()).toEqual([expect.stringContaining(`Couldn't load ${thing}`)]);
  page.control.clearFaults();
  await page.pass(RECOVERY_MS);
  expect(failures()).toEqual([]);
});

test.each([
  { address: "/brands/Nowhere", path: "/keepa/discover/status", says: "Couldn't load this brand" },
  {
    address: "/brands",
    path: "/keepa/discover/status",
    says: "Couldn't check which searches are available.",
  },
  { address: "/saved", path: "/workspaces", says: "Couldn't load your folders." },
  { address: "/settings", path: "/settings/sourcing/templates", says: "Couldn't load the templates." },
  { address: "/repricer", path: "/repricer/views", opens: /^Views/, says: /^Couldn't load them/ },
  {
    address: `/listings/new?asin=${EXAMPLE.asin}`,
    path: "/listings/sku-templates",
    says: /load your SKU formats/,
  },
  { address: "/settings/account", path: "/me/deletion-preview", says: /which workspaces would be deleted/ },
])("on $address a failed $path doesn't read as none", async ({ address, path, opens, says }) => {
  // A failed reading must be told apart from an empty result, such as having no folders.
  const page = await openPage(address, { before: ({ control }) => control.fault({ path, status: 503 }) });
  // Some messages are inside a menu that has to be opened first.
  if (opens) await page.user.click(page.main.getByRole("button", { name: opens }));
  screen.getByText(says);
  page.control.clearFaults();
  await page.pass(RECOVERY_MS);
  expect(screen.queryByText(says)).toBeNull();
});

test("words that are new to us draw like any other", async () => {
  const page = await openPage("/ungating", {
    async before({ control, ask }) {
      // Starts from a real record, so that only the scope and the state are unfamiliar.
      const [record] = await ask<object[]>("/approvals");
      control.fault({
        path: "/approvals",
        status: 200,
        body: [{ ...record, scope: "sub_brand", state: "x" }],
      });
    },
  });
  // The unknown value "sub_brand" is expected as readable words, not as an error or a gap.
  await page.user.click(page.main.getByText("Sub brand"));
  await screen.findByText(/^Sub brand approval/);
});

test("a save that is answered with wrong members keeps what was typed, and doesn't count as done", async () => {
  const { page, field, type } = await typeIn(FORMS[1]!);
  type();
  // Only the save is spoiled. The status is 200, so the form has to judge by the body whether the
  // save worked.
  page.control.fault({ path: "/settings/sourcing*", method: "PUT", status: 200, body: { odd: true } });
  fireEvent.submit(field().form!);
  await page.settled();
  expect(field().value).toBe(FORMS[1]!.text);
  screen.getByText("You have unsaved changes.");
});

// `opens` is the text to click to reach the form, or null if the form is already on the page. The
// keys of `typed` are field labels, and `saves` is the text of the save button.
test.each<
  [address: string, opens: string | null, typed: Record<string, string>, saves: string, path: string]
>([
  ["/reviews", "New campaign", { Name: "Autumn" }, "Save, turned off", "/reviews/campaigns"],
  [
    "/inventory/bundles",
    "New bundle",
    { "Bundle SKU": "DUO", "Part 1 SKU": "TRADE-SHOW-SAMPLES" },
    "Create bundle",
    "/inventory/bundles",
  ],
  ["/inventory/restock", "Plan settings", { Cover: "77" }, "Save plan settings", "/inventory/preferences"],
  [
    "/market?tab=keywords",
    "New list",
    { Name: "Mugs", "Keywords (one per line)": "mug" },
    "Save list",
    "/keywords/lists",
  ],
  [
    `/research/${EXAMPLE.asin}?tab=notes`,
    null,
    { Note: "Call back" },
    "Add note",
    `/products/${EXAMPLE.asin}/notes`,
  ],
])(
  "on %s a save without a receipt keeps its form, says so once and can be tried again",
  async (address, opens, typed, saves, path) => {
    const page = await openPage(address);
    if (opens) await page.user.click(page.main.getByText(opens));
    await page.settled();
    const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
    for (const [label, value] of Object.entries(typed)) fireEvent.change(field(label), { target: { value } });
    // Collects toasts and alerts together, so a message that appears in both places counts twice
    // and fails the check for one.
    const failed = () => [...page.toasts(), ...failures()].filter((text) => /couldn't read/.test(text));
    const method = saves === "Save plan settings" ? "PUT" : "POST";

    // The form is neither reopened nor filled in again between the rounds, so each save depends on
    // the form having survived the one before.
    for (const body of NO_RECEIPTS) {
      page.control.fault({ path, method, status: 200, body, times: 1 });
      await page.user.click(screen.getByText(saves));
      await page.settled();
      expect(
        Object.keys(typed).map((label) => field(label).value),
        body,
      ).toEqual(Object.values(typed));
      expect(failed(), body).toHaveLength(1);
    }
    // No fault is left, so this save works and the earlier message has to be gone.
    await page.user.click(screen.getByText(saves));
    await page.settled();
    expect(failed()).toEqual([]);
    // Four spoiled saves and a good one make five requests. More would mean that the page had
    // repeated a save on its own.
    expect(page.sent(`${method} ${path}`)).toHaveLength(NO_RECEIPTS.length + 1);
  },
);
