import type { MutationKey } from "@tanstack/react-query";
import { useWrite, type Write, type WriteOptions } from "./use-write.ts";

interface AutosaveOptions<Changes, Data> extends Omit<WriteOptions<Changes, Data>, "key" | "awaitsRefetch"> {
  /** Identifies the record. */
  key: MutationKey;
}

/**
 * For a record whose controls save each choice immediately. Returns the record, including choices that are still being
 * saved, and the `Write` that saves them.
 */
export function useAutosave<Stored extends object, Changes extends Partial<Stored>, Data>(
  stored: Stored,
  options: AutosaveOptions<Changes, Data>,
): [Stored, Write<Changes, Data>] {
  const write = useWrite({ ...options, awaitsRefetch: true });
  return [Object.assign({}, stored, ...write.pendingInputs), write];
}
