/*
 * Runs axe inside the tested page, where it can inspect the live DOM, and returns only strings to
 * the test.
 */
import axe from "axe-core";
import type { Page } from "playwright-core";

/** Checks the page with axe. Returns each problem with its element. */
export async function findAccessibilityProblems(page: Page): Promise<string[]> {
  // Another check of the same document reuses axe, but a new document needs it again.
  if (!(await page.evaluate(() => "axe" in globalThis))) await page.evaluate(axe.source);
  return page.evaluate(async () => {
    const results = await (globalThis as unknown as { axe: typeof axe }).axe.run({
      resultTypes: ["violations"],
    });
    return results.violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`),
    );
  });
}
