/*
 * Answers chat questions with fixed rules and runs the lookups that the answers suggest. A
 * question is validated and counted, then searched for an ASIN; if it has none but refers to a
 * product, the earlier messages are searched too. With an ASIN, describeProduct writes the answer,
 * otherwise describeRecords does. The figures in the answer are compared with the facts returned
 * beside it, and the answer is signed so that the client can send it back as history. A lookup is
 * confirmed with the token of its proposal.
 */
import { createHmac } from "node:crypto";
import { z } from "zod";
import type { ChatAnswer } from "#core/api/records/assistant.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { describeProduct, describeRecords, getProposals, runLookup } from "./answers.ts";
import { countQuestion, getUsageStatus } from "./usage.ts";

const questionSchema = z.object({
  message: z.string().trim().min(1).max(2000),
  history: z
    .array(
      z.object({ role: z.enum(["user", "assistant"]), text: z.string(), signature: z.string().optional() }),
    )
    .max(20),
});

export const assistantRoutes = [
  get("/ai/status", "ai.see", getUsageStatus),
  post("/ai/chat", { permission: "ai.chat", audit: false }, async (member): Promise<ChatAnswer> => {
    const { message, history } = member.parseBody(questionSchema);
    // Comes after the body is parsed, so an invalid request doesn't use up a question, and before
    // the answer, so a question counts even if answering it fails.
    countQuestion(member);
    const { workspace } = member;
    // Drops assistant messages that this workspace didn't sign, because the client sends the
    // history and could have changed them.
    const trustedMessages = history.filter(
      ({ role, text, signature }) => role === "user" || signature === createSignature(workspace, text),
    );
    // An ASIN in the message wins over the history. Without one, the history is searched only if
    // the message refers to a product, and the last ASIN mentioned is used.
    const asin =
      findLastAsin(message) ??
      (PRODUCT_REFERENCE.test(message) ? findLastAsin(...trustedMessages.map(({ text }) => text)) : null);
    // The facts are kept out of the response. They serve only to check the figures in the answer.
    const { facts, ...finding } = asin
      ? describeProduct(member, asin, message)
      : await describeRecords(member, message);
    // The finding is spread last, so what it returns replaces the empty defaults, while the fields
    // it leaves out are still present.
    return {
      answer_signature: createSignature(workspace, finding.answer),
      engine: "deterministic",
      is_demo_data: workspace.mode === "demo",
      ungrounded_numbers: findUnknownFigures(finding.answer, facts),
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
  post("/ai/chat/confirm", { permission: "ai.chat", requirements: ["amazon"], audit: false }, (member) => {
    const { token } = member.parseBody(z.object({ action: z.object({ token: z.string() }) })).action;
    const proposal = requireFound(
      getProposals(member).get(token),
      "The assistant didn't suggest this lookup.",
    );
    // A lookup that failed isn't done, so the same token can be confirmed again.
    if (proposal.isDone) rejectRequest(409, "This lookup has already run.");
    return { answer: runLookup(member, proposal) };
  }),
];

/**
 * The signature is computed from the text and the workspace's ID, so it can be checked later
 * without storing the answers. The same text has a different signature in another workspace.
 */
const createSignature = ({ id }: Workspace, answer: string) =>
  createHmac("sha256", id).update(answer).digest("hex");

/** Matches words that refer to the product mentioned last, but not "this month" or "leads that need approval". */
const PRODUCT_REFERENCE = /\b(its?|(this|that) (one|product|item|asin|listing))\b|\b(this|that)\W*$/i;

/** Returns the last ASIN in the texts, ignoring SKUs that contain an ASIN. */
const findLastAsin = (...texts: string[]) =>
  texts
    .join(" ")
    .toUpperCase()
    .match(/(?<![\w-])B0[A-Z0-9]{8}(?![\w-])/g)
    ?.at(-1) ?? null;

/**
 * Matches "1,234.50" as one figure. Digits inside a word are skipped, such as those in B0SB000001
 * or "30d".
 */
const NUMBER_PATTERN = /(?<![\w.])\d[\d,]*(?:\.\d+)?(?!\w)/g;

/** Returns the figures in an answer that aren't in its facts. */
function findUnknownFigures(answer: string, facts: unknown): string[] {
  // Compares values rather than spellings, so "1,234.50" in an answer matches 1234.5 in the facts.
  const parseFigure = (figure: string) => Number(figure.replaceAll(",", ""));
  // The facts are searched as JSON text, which finds numbers at any depth and also inside strings.
  // Without facts the set is empty, and every figure in the answer is reported.
  const knownAmounts = new Set(
    JSON.stringify(facts ?? "")
      .match(NUMBER_PATTERN)
      ?.map(parseFigure),
  );
  return (answer.match(NUMBER_PATTERN) ?? []).filter((figure) => !knownAmounts.has(parseFigure(figure)));
}
