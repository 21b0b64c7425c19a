import { toast } from "sonner";

function copy(text: string, says: string, fails: string): void {
  navigator.clipboard?.writeText(text).then(
    () => toast.success(says),
    () => toast.error(fails),
  );
}

/** Copies text to the clipboard. `label` is the name of the text in the toast, such as "SKU". */
export const copyToClipboard = (text: string, label: string) =>
  copy(text, `${label} copied`, `Couldn't copy the ${label.toLowerCase()}`);

export const copyAsin = (asin: string, says = `${asin} copied`) => copy(asin, says, "Couldn't copy the ASIN");
