import { screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { openPage, openPart } from "#testing/open-page.tsx";
import { usePageKeys } from "#ui/keyboard/page-keys.ts";

const previous = vi.fn();

function Inbox({ above }: { above?: string }) {
  usePageKeys({ k: previous });
  return <div role={above} />;
}

test('a page\'s shortcut works, but not right after "g"', async () => {
  previous.mockClear();
  const page = await openPart(<Inbox />);
  await page.user.keyboard("kgk");
  expect(previous).toHaveBeenCalledOnce();
  expect(page.address()).toBe("/assistant");
});

test.each(["dialog", "alertdialog", "menu"])("shortcuts don't work while a %s is open", async (above) => {
  previous.mockClear();
  const page = await openPart(<Inbox above={above} />);
  await page.user.keyboard("kgl/{Control>}k{/Control}");
  await page.settled();
  expect(previous).not.toHaveBeenCalled();
  expect(page.address()).toBe("/");
  expect(screen.queryByRole("combobox")).toBeNull();
});

test.each(["{Tab}", "{Enter}", "{ArrowRight}"])(
  "%s moves the focus into an area of the page map",
  async (key) => {
    const page = await openPage("/");
    await page.user.keyboard("{Control>}b{/Control}");
    await screen.findByRole("navigation", { name: "Areas" });
    await page.user.keyboard("{Tab}{Tab}{ArrowDown}");
    const area = document.activeElement!;
    await page.user.keyboard(key);
    expect(area.getAttribute("aria-pressed")).toBe("true");
    expect(document.activeElement?.matches("li a")).toBe(true);
  },
);
