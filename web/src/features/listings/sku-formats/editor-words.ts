/*
 * Defines two sets of wording for a SKU format form, with byLayout choosing between them by
 * layout. Both sets have the same shape, and two flags about behavior sit among the texts. The
 * optional members `title`, `working` and `placeholder` are each filled in by just one of the
 * sets, so code that reads them has to handle undefined.
 */
import { byLayout } from "#ui/layout/by-layout.tsx";
import { BUILTIN_SKU_FORMAT } from "../offer-terms.ts";

interface EditorWords {
  title?: (name: string | undefined) => string;
  pattern: { label: string; hint: string; placeholder?: string };
  newPattern: string;
  /** Whether a workspace's first format is the default. */
  firstIsDefault: boolean;
  /** Whether the form rejects an invalid pattern itself. Otherwise, the service does. */
  judgesPattern: boolean;
  tokens: string;
  example: string;
  working?: string;
  noExample: string;
  asDefault: string;
  create: string;
  save: string;
  saved: (name: string) => string;
}

export const EDITOR = byLayout<EditorWords>(
  {
    pattern: {
      label: "Format",
      hint: "Text and tokens. Choose a token below to insert it at the cursor.",
      placeholder: BUILTIN_SKU_FORMAT,
    },
    newPattern: "",
    firstIsDefault: false,
    judgesPattern: false,
    tokens: "Tokens",
    example: "Example with sample values",
    noExample: "Type a format to see an example.",
    asDefault: "Use for new offers without a SKU (default)",
    create: "Create format",
    save: "Save changes",
    saved: (name) => `Saved ${name}.`,
  },
  {
    // The name decides between the two titles: "Short" gives "Edit Short", and undefined gives
    // "New SKU format".
    title: (name) => (name ? `Edit ${name}` : "New SKU format"),
    pattern: { label: "Pattern", hint: "Click a token to insert it at the cursor." },
    newPattern: "{ASIN}-{COND}-{SEQ:4}",
    firstIsDefault: true,
    judgesPattern: true,
    tokens: "Insert a token",
    example: "Example",
    working: "Working it out…",
    noExample: "Type a pattern to see one",
    asDefault: "Use as the default format",
    create: "Save format",
    save: "Save format",
    // For a format named "Short" this gives "Short saved.", where the other set gives "Saved
    // Short."
    saved: (name) => `${name} saved.`,
  },
);
