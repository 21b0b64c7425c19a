/*
 * Tests the settings frame and its navigation, the lookup of a page by its path, the scroll to the
 * targets and the setup prompt. Some tests open whole pages, while others render just the
 * components they need. Several expected lists repeat labels from `SETTINGS_PAGES`, so renaming a
 * page or section there means updating them here too.
 */
import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { openComponent, openPage } from "#testing/open-page.tsx";
import { SettingsFrame } from "./settings-frame.tsx";
import { SETTINGS_PAGES, settingsPageFor } from "./settings-pages.ts";
import { SettingsSection } from "./settings-section.tsx";
import { useSettingsSetupPrompt } from "./use-settings-setup-prompt.ts";

const getLinkTexts = (list: string) =>
  within(screen.getByRole("list", { name: list }))
    .getAllByRole("link")
    .map(({ textContent }) => textContent);

test.each([
  ["admin", ["Data sources", "Audit log"]],
  ["analyst", ["Data sources"]],
] as const)("shows an %s the page, its sections and the related pages", async (role, neighbours) => {
  const { main } = await openPage("/settings/workspace", { role });
  const sections = ["Team members", "AI usage", "Data retention", "Delete workspace"];
  main.getByRole("heading", { level: 1, name: "Workspace" });
  expect(getLinkTexts("On this page")).toEqual(sections);
  // The open page's sections follow directly after its own link, before the other pages of the
  // group. The audit log is expected for the admin alone.
  expect(getLinkTexts("Workspace")).toEqual(["Team & data", ...sections, ...neighbours]);
  expect(
    within(main.getByRole("list", { name: "Workspace" })).getByRole("link", { current: "page" }).textContent,
  ).toBe("Team & data");
});

test("every settings page is in the frame and has the sections that it lists", async () => {
  const page = await openPage("/settings");
  for (const { href, title, sections = [] } of SETTINGS_PAGES) {
    await page.go(href);
    expect(document.querySelector("h1")?.textContent).toBe(title);
    // Collects the sections without an element, so a failure shows which IDs are missing and not
    // just that one is.
    expect(sections.filter(({ id }) => !document.getElementById(id))).toEqual([]);
  }
});

test("finds the page of a path, even with a trailing slash", () => {
  const labels = ["/", "/settings/", "/settings/about/", "/settings/other"].map(
    (path) => settingsPageFor(path)?.label,
  );
  expect(labels).toEqual(["Targets & costs", "Targets & costs", "About", undefined]);
});

// The second address carries the tab inside the hash. The third has it there too, but its real
// query names another tab, and then no scroll is expected.
test.each([
  ["/settings?tab=sourcing", 1],
  ["/settings#/settings?tab=sourcing", 1],
  ["/settings?tab=other#?tab=sourcing", 0],
])("%s scrolls to the targets %i times", async (address, times) => {
  // Resets the count for each address, so calls from an earlier case don't add to it.
  const scrollTo = vi.spyOn(window, "scrollTo").mockClear();
  const page = await openComponent(
    <SettingsFrame>
      <SettingsSection id="targets" title="Targets" />
    </SettingsFrame>,
    { address },
  );
  // Leaves time for delayed scrolls, so that one too many would show up in the count.
  await page.advanceTime(4000);
  expect(scrollTo).toHaveBeenCalledTimes(times);
});

function Prompt() {
  const { open, templateName, setUp } = useSettingsSetupPrompt();
  return (
    open && (
      <button type="button" onClick={setUp}>
        {templateName}
      </button>
    )
  );
}

// Two prompts are rendered at once to check that together they send a single request.
test("prompts a new user once, and leads to the targets", async () => {
  const page = await openComponent(
    <>
      <Prompt />
      <Prompt />
    </>,
    {
      // Makes the user new before the first render and saves a template other than the "oa"
      // fallback, so the button's name proves that the saved settings were loaded.
      beforeRender({ callService, control }) {
        for (const user of control.service.users.values()) user.isNew = true;
        return callService("PUT /settings/sourcing", { settings_template: "ra" });
      },
    },
  );
  expect(page.getRequests("POST /me/settings-setup")).toHaveLength(1);
  expect(page.cache.getQueriesData({ queryKey: ["me"] }).map(([, me]) => me)).toContainEqual(
    expect.objectContaining({ settings_setup_pending: false }),
  );
  await page.user.click(page.main.getAllByRole("button", { name: "Retail Arbitrage" })[0]!);
  // One button is left because each prompt has its own stage, and the click closes only the first.
  expect([page.getAddress(), page.main.getAllByRole("button").length]).toEqual(["/settings", 1]);
  await page.advanceTime(3000);
});
