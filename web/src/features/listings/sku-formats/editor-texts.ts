/*
 * Supplies the SKU format editor with its labels, hints and messages, plus two flags that change
 * what the editor does, as one object per layout. The editor reads them while it renders, so both
 * layouts can share one form component. The second object belongs to the aura layout.
 */
import { byLayout } from "#ui/layout/by-layout.tsx";
import { BUILTIN_SKU_FORMAT } from "../offer-terms.ts";

interface EditorTexts {
  /**
   * Gets undefined for a new format. Without this function, the editor shows no heading and labels
   * the form "SKU format".
   */
  getTitle?: (name: string | undefined) => string;
  pattern: { label: string; hint: string; placeholder?: string };
  newPattern: string;
  /** Whether a workspace's first format is the default. */
  isFirstDefault: boolean;
  /** Whether the form rejects an invalid pattern itself. Otherwise, the service does. */
  validatesPattern: boolean;
  tokensLabel: string;
  exampleLabel: string;
  /**
   * If this is left out, `noExampleText` is also shown while an example is loading.
   */
  loadingText?: string;
  noExampleText: string;
  defaultLabel: string;
  createLabel: string;
  saveLabel: string;
  getSavedMessage: (name: string) => string;
}

export const EDITOR_TEXTS = byLayout<EditorTexts>(
  {
    pattern: {
      label: "Format",
      hint: "Text and tokens. Choose a token below to insert it at the cursor.",
      placeholder: BUILTIN_SKU_FORMAT,
    },
    newPattern: "",
    isFirstDefault: false,
    validatesPattern: false,
    tokensLabel: "Tokens",
    exampleLabel: "Example with sample values",
    noExampleText: "Type a format to see an example.",
    defaultLabel: "Use for new offers without a SKU (default)",
    createLabel: "Create format",
    saveLabel: "Save changes",
    getSavedMessage: (name) => `Saved ${name}.`,
  },
  {
    // "Short" gives "Edit Short", while an undefined or empty name gives "New SKU format".
    getTitle: (name) => (name ? `Edit ${name}` : "New SKU format"),
    pattern: { label: "Pattern", hint: "Click a token to insert it at the cursor." },
    newPattern: "{ASIN}-{COND}-{SEQ:4}",
    isFirstDefault: true,
    validatesPattern: true,
    tokensLabel: "Insert a token",
    exampleLabel: "Example",
    loadingText: "Working it out…",
    noExampleText: "Type a pattern to see one",
    defaultLabel: "Use as the default format",
    createLabel: "Save format",
    saveLabel: "Save format",
    getSavedMessage: (name) => `${name} saved.`,
  },
);
