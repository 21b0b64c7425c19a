import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Bullets } from "#ui/display/bullets.tsx";

export const NumbersExplainer = ({ notes }: { notes: readonly string[] }) =>
  notes.length > 0 && (
    <Disclosure summary="How these numbers are built">
      <Bullets items={notes} className="-mt-2 max-w-[100ch] pl-9 text-ink-2 text-label" />
    </Disclosure>
  );
