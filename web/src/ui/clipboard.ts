import { toast } from "sonner";

function copyText(text: string, successMessage: string, errorMessage: string): void {
  navigator.clipboard?.writeText(text).then(
    () => toast.success(successMessage),
    () => toast.error(errorMessage),
  );
}

/** Copies text to the clipboard. `label` is the name of the text in the toast, such as "SKU". */
export const copyToClipboard = (text: string, label: string) =>
  copyText(text, `${label} copied`, `Couldn't copy the ${label.toLowerCase()}`);

export const copyAsin = (asin: string, successMessage = `${asin} copied`) =>
  copyText(asin, successMessage, "Couldn't copy the ASIN");
