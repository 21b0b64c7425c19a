/*
 * Lists notes about the numbers in a disclosure, or renders nothing without notes. Each text must
 * be unique, because it is the key.
 */
import { Disclosure } from "#ui/disclosure.tsx";

export const NumbersExplainer = ({ notes }: { notes: readonly string[] }) =>
  notes.length > 0 && (
    <Disclosure summary="How these numbers are built">
      <ul className="-mt-2 grid max-w-[100ch] list-disc gap-1 pl-9 text-ink-2 text-label">
        {notes.map((note) => (
          <li key={note}>{note}</li>
        ))}
      </ul>
    </Disclosure>
  );
