import { mergeClasses } from "../merge-classes.ts";
import { Link, type LinkProps } from "./link.tsx";

/** The name of a seller, brand or product, as a link to its page. */
export const NameLink = ({ className, ...linkProps }: LinkProps) => (
  <Link
    className={mergeClasses("rounded-tag font-medium text-ink underline-offset-3 hover:underline", className)}
    {...linkProps}
  />
);
