import type { z } from "zod";
import type { Need, Right } from "#service/kernel/access.ts";
import { typedValue } from "#service/kernel/typed-values.ts";
import type { Scene } from "../plan.ts";

interface StepRule {
  /** Amazon's name for it. */
  operation: string;
  stages: readonly string[];
  /** Sending's, unless said. */
  right?: Right;
  /** A real workspace with Amazon, unless said. */
  needs?: readonly Need[];
}

export interface Step extends StepRule {
  /** Refuses what can't be sent. Else gives what happens once Amazon has done it, which answers with its sentence. */
  prepare(scene: Scene, body: unknown): () => string;
}

export const step = <Body extends z.ZodType>(
  rule: StepRule,
  schema: Body,
  prepare: (scene: Scene, body: z.output<Body>) => () => string,
): Step => ({ ...rule, prepare: (scene, body) => prepare(scene, typedValue(schema, body)) });
