import { createHmac } from "node:crypto";
import { z } from "zod";
import type { ChatAnswer } from "#core/api/records/assistant.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { aboutProduct, aboutRecords, proposals, runLookup } from "./answers.ts";
import { countQuestion, usageOf } from "./usage.ts";

const question = z.object({
  message: z.string().trim().min(1).max(2000),
  history: z
    .array(
      z.object({ role: z.enum(["user", "assistant"]), text: z.string(), signature: z.string().optional() }),
    )
    .max(20),
});

export const assistantRoutes = [
  get("/ai/status", "ai.see", usageOf),
  post("/ai/chat", { right: "ai.chat", audit: false }, async (member): Promise<ChatAnswer> => {
    const { message, history } = member.body(question);
    countQuestion(member);
    const { workspace } = member;
    const said = history.filter(
      ({ role, text, signature }) => role === "user" || signature === sign(workspace, text),
    );
    const asin =
      asinIn(message) ?? (POINTS_BACK.test(message) ? asinIn(...said.map(({ text }) => text)) : null);
    const { facts, ...finding } = asin
      ? aboutProduct(member, asin, message)
      : await aboutRecords(member, message);
    return {
      answer_signature: sign(workspace, finding.answer),
      engine: "deterministic",
      is_demo_data: workspace.mode === "demo",
      ungrounded_numbers: ungrounded(finding.answer, facts),
      policy_notes: [],
      tools_used: [],
      sources: [],
      links: [],
      not_shared: [],
      proposed_actions: [],
      disclaimer: "Check important figures on their own page before you buy.",
      ...finding,
    };
  }),
  post("/ai/chat/confirm", { right: "ai.chat", needs: ["amazon"], audit: false }, (member) => {
    const { token } = member.body(z.object({ action: z.object({ token: z.string() }) })).action;
    const lookup = found(proposals(member).get(token), "The assistant didn't suggest this lookup.");
    if (lookup.isDone) refuse(409, "This lookup has already run.");
    return { answer: runLookup(member, lookup) };
  }),
];

const sign = ({ id }: Workspace, answer: string) => createHmac("sha256", id).update(answer).digest("hex");

/** Matches words that refer to the product mentioned last, but not "this month" or "leads that need approval". */
const POINTS_BACK = /\b(its?|(this|that) (one|product|item|asin|listing))\b|\b(this|that)\W*$/i;

/** Returns the last ASIN in the texts, ignoring SKUs that contain an ASIN. */
const asinIn = (...texts: string[]) =>
  texts
    .join(" ")
    .toUpperCase()
    .match(/(?<![\w-])B0[A-Z0-9]{8}(?![\w-])/g)
    ?.at(-1) ?? null;

const NUMBER = /(?<![\w.])\d[\d,]*(?:\.\d+)?(?!\w)/g;

/** Returns the figures in an answer that aren't in its facts. */
function ungrounded(answer: string, facts: unknown): string[] {
  const amountOf = (figure: string) => Number(figure.replaceAll(",", ""));
  const known = new Set(
    JSON.stringify(facts ?? "")
      .match(NUMBER)
      ?.map(amountOf),
  );
  return (answer.match(NUMBER) ?? []).filter((figure) => !known.has(amountOf(figure)));
}
