import type { MutationKey } from "@tanstack/react-query";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

interface ChoiceOptions<Changes, Answer>
  extends Omit<WriteOptions<Changes, Answer>, "key" | "waitsForRefresh"> {
  /** Identifies the record. */
  key: MutationKey;
}

/**
 * For a record whose controls save each choice immediately. Returns the record, including choices that are still being
 * saved, and the `Write` that saves them.
 */
export function useChoices<Stored extends object, Changes extends Partial<Stored>, Answer>(
  stored: Stored,
  options: ChoiceOptions<Changes, Answer>,
): [Stored, Write<Changes, Answer>] {
  const write = useWrite({ ...options, waitsForRefresh: true });
  return [Object.assign({}, stored, ...write.running), write];
}
