import type { MutationKey } from "@tanstack/react-query";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

interface ChoiceOptions<Changes, Answer>
  extends Omit<WriteOptions<Changes, Answer>, "key" | "waitsForRefresh"> {
  /** Names the record. */
  key: MutationKey;
}

/** A record whose controls save each choice at once. They show the record that comes back: with the choices under way. */
export function useChoices<Stored extends object, Changes extends Partial<Stored>, Answer>(
  stored: Stored,
  options: ChoiceOptions<Changes, Answer>,
): [Stored, Write<Changes, Answer>] {
  const write = useWrite({ ...options, waitsForRefresh: true });
  return [Object.assign({}, stored, ...write.running), write];
}
