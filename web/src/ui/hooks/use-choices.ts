import type { MutationKey } from "@tanstack/react-query";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

interface ChoiceOptions<Changes, Answer>
  extends Omit<WriteOptions<Changes, Answer>, "key" | "queued" | "waitsForRefresh"> {
  /** Names the record. */
  key: MutationKey;
}

const haveSharedField = (a: object, b: object) => Object.keys(a).some((field) => field in b);

/**
 * A record whose controls save each choice at once. They show the record that comes back: with the choices that are
 * under way. Those of one field reach the service in order, so the last one stays, however slow the answers are.
 */
export function useChoices<Stored extends object, Changes extends Partial<Stored>, Answer>(
  stored: Stored,
  options: ChoiceOptions<Changes, Answer>,
): [Stored, Write<Changes, Answer>] {
  const write = useWrite({ ...options, queued: haveSharedField, waitsForRefresh: true });
  return [Object.assign({}, stored, ...write.running), write];
}
