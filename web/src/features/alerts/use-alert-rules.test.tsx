import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPart } from "#testing/open-page.tsx";
import { useAlertRules } from "./use-alert-rules.ts";

function Rules() {
  const { data, isError, error } = useAlertRules();
  const rules = data?.map(({ name, plane }) => `${name} (${plane})`).join() ?? "nothing";
  return <output>{[rules, error && "partial", isError && "failed"].filter(Boolean).join(" · ")}</output>;
}

const rules = (name: string) => ({ status: 200, body: [{ id: "1", name }] });
const REFUSED = { status: 424 };

test.each([
  ["Alpha (keepa),beta (amazon)", rules("beta"), rules("Alpha")],
  ["beta (amazon) · partial", rules("beta"), REFUSED],
  ["nothing · partial · failed", REFUSED, REFUSED],
])("both planes make one list: %s", async (text, amazon, keepa) => {
  await openPart(<Rules />, {
    before({ control }) {
      control.fault({ path: "/alerts/rules", ...amazon });
      control.fault({ path: "/keepa/alerts/rules", ...keepa });
    },
  });
  expect(await screen.findByText(text)).toBeDefined();
});
