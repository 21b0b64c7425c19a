import { TEXT_LINK } from "../display/text-styles.ts";
import { Link, type LinkProps } from "./link.tsx";

/** A link inside a sentence. */
export const TextLink = (props: LinkProps) => <Link className={TEXT_LINK} {...props} />;
