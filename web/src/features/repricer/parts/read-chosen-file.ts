/*
 * Reads a file and passes its text on, or shows a toast if reading fails.
 */
import { readTextFile } from "#core/api/read-csv.ts";
import { showErrorToast } from "#ui/status/failure-toasts.ts";

export const readChosenFile = (file: File, onText: (text: string) => void) =>
  void readTextFile(file).then(onText, (error) => showErrorToast(error, "Couldn't read the file"));
