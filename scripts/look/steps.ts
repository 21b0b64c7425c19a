import type { Page } from "playwright-core";

const TIMEOUT = { timeout: 5000 };

/** Splits "selector=value" at the last "=", because the selector can contain others. */
function splitAtLastEquals(text: string): [selector: string, value: string] {
  const index = text.lastIndexOf("=");
  return [text.slice(0, Math.max(0, index)), text.slice(index + 1)];
}

const STEPS: Record<string, (page: Page, rest: string) => Promise<unknown>> = {
  async press(page, keys) {
    for (const key of keys.split(" ")) await page.keyboard.press(key);
  },
  click: (page, selector) => page.locator(selector).first().click(TIMEOUT),
  hover: (page, selector) => page.locator(selector).first().hover(TIMEOUT),
  type(page, rest) {
    const [selector, text] = splitAtLastEquals(rest);
    return page.locator(selector).first().fill(text, TIMEOUT);
  },
  /**
   * Without a selector, uses the last file field, which belongs to the open dialog if there is one. With a
   * selector, clicks that element, which must open a file chooser.
   */
  async upload(page, rest) {
    const [selector, file] = splitAtLastEquals(rest);
    if (!selector) return page.locator("input[type=file]").last().setInputFiles(file, TIMEOUT);
    const [chooser] = await Promise.all([
      page.waitForEvent("filechooser", TIMEOUT),
      page.locator(selector).first().click(TIMEOUT),
    ]);
    return chooser.setFiles(file);
  },
  wait: (page, ms) => page.waitForTimeout(Number(ms)),
};

/** Runs the steps of `--do`. */
export async function runSteps(page: Page, steps: string): Promise<void> {
  for (const step of steps.split(";").map((text) => text.trim())) {
    if (!step) continue;
    const [, verb = "", rest = ""] = /^(\w+):(.*)$/s.exec(step) ?? [];
    if (!Object.hasOwn(STEPS, verb)) throw new Error(`Unknown step in --do: "${step}"`);
    await STEPS[verb]?.(page, rest);
  }
}
