import { fileText } from "#core/api/read-csv.ts";
import { tellFailure } from "#ui/status/failure-toasts.ts";

export const readChosenFile = (file: File, onText: (text: string) => void) =>
  void fileText(file).then(onText, (error) => tellFailure(error, "Couldn't read the file"));
