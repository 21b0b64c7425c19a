/*
 * Tests page shortcuts next to "g" sequences and open overlays, and the keys that lead into the
 * page map, by simulating typing on a rendered page. The first two tests share one mock, so each
 * clears it before it starts.
 */
import { screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { openComponent, openPage } from "#testing/open-page.tsx";
import { usePageKeys } from "#ui/keyboard/page-keys.ts";

const previous = vi.fn();

function Inbox({ above }: { above?: string }) {
  usePageKeys({ k: previous });
  // An empty element with the role is enough to stand for an open dialog or menu.
  return <div role={above} />;
}

test('a page\'s shortcut works, but not right after "g"', async () => {
  previous.mockClear();
  const page = await openComponent(<Inbox />);
  // The first k calls the page's handler. The g then starts a sequence, so the second k opens
  // /assistant and the handler stays at one call.
  await page.user.keyboard("kgk");
  expect(previous).toHaveBeenCalledOnce();
  expect(page.getAddress()).toBe("/assistant");
});

test.each(["dialog", "alertdialog", "menu"])("shortcuts don't work while a %s is open", async (above) => {
  previous.mockClear();
  const page = await openComponent(<Inbox above={above} />);
  // Tries the page's key, a "g" sequence, the search key and Ctrl+K in one go. The assertions
  // below then check that the handler, the address and the search stayed untouched.
  await page.user.keyboard("kgl/{Control>}k{/Control}");
  await page.waitUntilSettled();
  expect(previous).not.toHaveBeenCalled();
  expect(page.getAddress()).toBe("/");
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
