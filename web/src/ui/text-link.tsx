import { Link, type LinkProps } from "./link.tsx";
import { TEXT_LINK } from "./text-styles.ts";

/** A link inside a sentence. */
export const TextLink = (props: LinkProps) => <Link className={TEXT_LINK} {...props} />;
