/*
 * Turns the engine name of an answer into a small badge. The name is first sorted into a kind with
 * a label, and the badge picks its icon by kind, shows the label and keeps the full model ID for
 * the tooltip.
 */
import { Blocks, Sparkles } from "lucide-react";
import { mergeClasses } from "#ui/merge-classes.ts";

export interface AssistantEngineInfo {
  kind: "bedrock" | "builtin" | "rules" | "unknown";
  model: string | null;
  label: string;
}

/** Returns a model's ID without its region and version. */
export const shortModelId = (id: string): string =>
  id
    .trim()
    .replace(/^(us|eu|apac|global)\./, "")
    .replace(/:\d+$/, "");

const BUILT_IN_ENGINES: Record<string, AssistantEngineInfo> = {
  deterministic: { kind: "builtin", model: null, label: "Built-in assistant" },
  rules: { kind: "rules", model: null, label: "Built-in rules" },
};

export function describeAssistantEngine(engine: string | null | undefined): AssistantEngineInfo {
  const name = engine?.trim() ?? "";
  if (/^bedrock/i.test(name)) {
    // The model is everything after the first colon, so "bedrock:us.example-v1:0" gives
    // "us.example-v1:0" and the label "Amazon Bedrock · example-v1". A name without a colon, or
    // with nothing after it, gives null and the plain label.
    const model = /:(.*)$/s.exec(name)?.[1]?.trim() || null;
    return { kind: "bedrock", model, label: `Amazon Bedrock${model ? ` · ${shortModelId(model)}` : ""}` };
  }
  // The own-property check keeps a name such as "constructor" from finding an inherited member.
  // Unlike the Bedrock prefix, these names must match in case.
  if (Object.hasOwn(BUILT_IN_ENGINES, name)) return BUILT_IN_ENGINES[name]!;
  return { kind: "unknown", model: null, label: name || "Unknown engine" };
}

interface AssistantEngineBadgeProps {
  engine: string | null | undefined;
  className?: string;
}

/** Shows which engine wrote an answer. */
export function AssistantEngineBadge({ engine, className }: AssistantEngineBadgeProps) {
  const { kind, model, label } = describeAssistantEngine(engine);
  const Icon = kind === "bedrock" ? Sparkles : Blocks;
  return (
    <span
      data-engine={kind}
      title={model ?? undefined}
      className={mergeClasses("inline-flex min-w-0 items-center gap-1 text-ink-3 text-label", className)}
    >
      <Icon aria-hidden="true" className="size-3 shrink-0" />
      <span className="sr-only">Answered by </span>
      <span className="truncate">{label}</span>
    </span>
  );
}
