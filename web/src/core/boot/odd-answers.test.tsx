/*
 * Checks that odd answers and an outage cost nobody their typed text, and that the page recovers
 * without a press. `beginWork` leaves unsent text in two fields, a fault is set for one path or
 * for all, time is passed, and `expectWorkToGoOn` looks for both texts and the earlier results.
 */
import { fireEvent, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { type Opening, type OpenPage, openPage } from "#testing/open-page.tsx";

afterEach(() => {
  vi.restoreAllMocks();
});

const RECOVERY_MS = 10_000;
const DRAFT = "Which lamps sell";

const assistantField = () => document.querySelector<HTMLTextAreaElement>("#assistant-dock textarea")!;
const failures = () => [...document.querySelectorAll("[role=alert]")].map((it) => it.textContent);

/** Somebody with a stored search before them, who has begun to type in the page and beside it. */
async function beginWork({ before, ...opening }: Opening = {}): Promise<OpenPage> {
  const page = await openPage("/research?q=lamp", {
    ...opening,
    async before(backstage) {
      await backstage.ask("POST /products/search", { q: "lamp", id_type: "AUTO" });
      await before?.(backstage);
    },
  });
  // The shortcut is pressed only if the assistant isn't there yet, since the text has to go into
  // its field.
  if (!assistantField()) await page.user.keyboard("{Control>}j{/Control}");
  await page.settled();
  fireEvent.change(assistantField(), { target: { value: DRAFT } });
  fireEvent.change(page.main.getByDisplayValue("lamp"), { target: { value: "lamp shade" } });
  return page;
}

/**
 * The field holds "lamp shade" while the results are still those for "lamp": the new text was
 * typed but never searched for.
 */
function expectWorkToGoOn(page: OpenPage, cause: string) {
  expect(failures(), cause).toEqual([]);
  expect(assistantField().value, cause).toBe(DRAFT);
  expect(page.main.queryByDisplayValue("lamp shade"), cause).not.toBeNull();
  expect(page.main.queryByText(/results? for “lamp”/), cause).not.toBeNull();
  expect(screen.queryAllByText("Harbor & Lane"), cause).not.toEqual([]);
}

test.each([
  ["sleek", ["{}", "[]", "null"]],
  ["aura", ['{"odd":true}']],
  ["sleek", ['{"odd":true}']],
] as const)(
  "in %s any one request may be answered with %j: no text is lost, and all comes back",
  async (layout, bodies) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    // A run without faults tells which paths the page reads, so a new request is covered without
    // being listed here.
    const usual = await beginWork({ layout });
    const paths = [...new Set(usual.sent("GET *").map(({ path }) => path))];
    expect(paths).toEqual(expect.arrayContaining(["/me", "/products/search"]));
    usual.close();

    for (const [index, path] of paths.entries()) {
      // The bodies take turns over the paths: with three, paths 0 to 3 get `{}`, `[]`, `null` and
      // `{}` again.
      const body = bodies[index % bodies.length];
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
  // Stored before the outage, so that this search has results to come back with at the end.
  await page.ask("POST /products/search", { q: "mug", id_type: "AUTO" });
  page.control.fault({ path: "/*", status: 503 });
  await page.cache.invalidateQueries();
  await page.pass(180_000);
  expectWorkToGoOn(page, "during the outage");

  await page.go("/research?q=mug");
  const again = page.main.getByRole("button", { name: "Try again" });
  await page.pass(RECOVERY_MS);
  // The very button found before is still in the page, so attempts in the meantime haven't
  // replaced it under somebody's pointer.
  expect(again.isConnected).toBe(true);

  page.control.clearFaults();
  await page.pass(RECOVERY_MS);
  // `getByText` throws if there is no match, so this line is a check in itself.
  page.main.getByText(/results? for “mug”/);
  expect(assistantField().value).toBe(DRAFT);
});
