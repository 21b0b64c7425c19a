import type { Page } from "playwright-core";

const PATIENCE = { timeout: 5000 };

/** Splits "selector=value" at the last "=", because the selector can contain others. */
function pair(text: string): [selector: string, value: string] {
  const cut = text.lastIndexOf("=");
  return [text.slice(0, Math.max(0, cut)), text.slice(cut + 1)];
}

const STEPS: Record<string, (page: Page, rest: string) => Promise<unknown>> = {
  async press(page, keys) {
    for (const key of keys.split(" ")) await page.keyboard.press(key);
  },
  click: (page, selector) => page.locator(selector).first().click(PATIENCE),
  hover: (page, selector) => page.locator(selector).first().hover(PATIENCE),
  type(page, rest) {
    const [selector, text] = pair(rest);
    return page.locator(selector).first().fill(text, PATIENCE);
  },
  /**
   * Without a selector, uses the last file field, which belongs to the open dialog if there is one. With a
   * selector, clicks that element, which must open a file chooser.
   */
  async upload(page, rest) {
    const [selector, file] = pair(rest);
    if (!selector) return page.locator("input[type=file]").last().setInputFiles(file, PATIENCE);
    const [chooser] = await Promise.all([
      page.waitForEvent("filechooser", PATIENCE),
      page.locator(selector).first().click(PATIENCE),
    ]);
    return chooser.setFiles(file);
  },
  wait: (page, ms) => page.waitForTimeout(Number(ms)),
};

/** Runs the steps of `--do`. */
export async function act(page: Page, steps: string): Promise<void> {
  for (const step of steps.split(";").map((text) => text.trim())) {
    if (!step) continue;
    const [, verb = "", rest = ""] = /^(\w+):(.*)$/s.exec(step) ?? [];
    if (!Object.hasOwn(STEPS, verb)) throw new Error(`Unknown step in --do: "${step}"`);
    await STEPS[verb]?.(page, rest);
  }
}
