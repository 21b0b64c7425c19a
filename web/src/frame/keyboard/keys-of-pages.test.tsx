import { screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { openPage, openPart } from "#testing/open-page.tsx";
import { usePageKeys } from "#ui/keyboard/page-keys.ts";

const previous = vi.fn();

function Inbox({ above }: { above?: string }) {
  usePageKeys({ k: previous });
  return <div role={above} />;
}

test("a page hears its key, but not as the second of a go-to", async () => {
  previous.mockClear();
  const page = await openPart(<Inbox />);
  await page.user.keyboard("kgk");
  expect(previous).toHaveBeenCalledOnce();
  expect(page.address()).toBe("/assistant");
});

test.each(["dialog", "alertdialog", "menu"])("no key works through an open %s", async (above) => {
  previous.mockClear();
  const page = await openPart(<Inbox above={above} />);
  await page.user.keyboard("kgl/{Control>}k{/Control}");
  await page.settled();
  expect(previous).not.toHaveBeenCalled();
  expect(page.address()).toBe("/");
  expect(screen.queryByRole("combobox")).toBeNull();
});

test.each(["{Tab}", "{Enter}", "{ArrowRight}"])("%s enters an area of the page map", async (key) => {
  const page = await openPage("/");
  await page.user.keyboard("{Control>}b{/Control}");
  await screen.findByRole("navigation", { name: "Areas" });
  await page.user.keyboard("{Tab}{Tab}{ArrowDown}");
  const area = document.activeElement!;
  await page.user.keyboard(key);
  expect(area.getAttribute("aria-pressed")).toBe("true");
  expect(document.activeElement?.matches("li a")).toBe(true);
});
