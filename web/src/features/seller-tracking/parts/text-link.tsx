import { Link, type LinkProps } from "#ui/link.tsx";

/** A link inside a sentence. */
export const TextLink = (props: LinkProps) => (
  <Link className="text-accent-text underline underline-offset-3" {...props} />
);
