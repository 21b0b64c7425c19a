import { extendTailwindMerge } from "tailwind-merge";

type ClassName = string | { toString(): string } | false | null | undefined;

const splitNames = (list: string) => list.split(" ");

/** Extends the library with the names that `styles/theme.css` adds to Tailwind's scales. */
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: [
        ...splitNames("caption small control body lead title headline display grand monument"),
        ...splitNames("meta label copy subhead section page stat hero"),
      ],
      shadow: splitNames("float dock lift card pop focus control filled thumb"),
      radius: splitNames("chip soft field menu pool dialog pill tag ctl card panel"),
      spacing: splitNames("field ctl page section panel row"),
    },
  },
});

/** Joins classes into one string. If several classes set the same property, the last one wins. */
export function mergeClasses(...classes: ClassName[]): string {
  return merge(classes.filter(Boolean).map(String).join(" "));
}
