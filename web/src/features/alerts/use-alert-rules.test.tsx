/*
 * Renders the hook in a small component that writes its result as one line of text, then compares
 * that line with no plane, one plane and both planes failing.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { useAlertRules } from "./use-alert-rules.ts";

function Rules() {
  const { data, isError, error } = useAlertRules();
  const rules = data?.map(({ name, plane }) => `${name} (${plane})`).join() ?? "nothing";
  // `error` and `isError` are printed separately, because a single failed plane sets only `error`.
  return <output>{[rules, error && "partial", isError && "failed"].filter(Boolean).join(" · ")}</output>;
}

test.each([
  ["Alpha (keepa),beta (amazon)", []],
  ["beta (amazon) · partial", ["/keepa/alerts/rules"]],
  ["nothing · partial · failed", ["/alerts/rules", "/keepa/alerts/rules"]],
])("combines the rules of both planes: %s", async (text, failingPaths) => {
  await openComponent(<Rules />, {
    workspace: "setup",
    async beforeRender({ callService, control }) {
      // Created before "Alpha", so the expected order shows sorting by name.
      await callService("POST /alerts/rules", { name: "beta", metric: "bsr", operator: "changed" });
      await callService("POST /keepa/alerts/rules", {
        name: "Alpha",
        metric: "keepa_bsr",
        operator: "changed",
      });
      // Set after both rules exist, because the POST requests above use the same paths.
      for (const path of failingPaths) control.fault({ path, status: 500 });
    },
  });
  expect(await screen.findByText(text)).toBeDefined();
});
