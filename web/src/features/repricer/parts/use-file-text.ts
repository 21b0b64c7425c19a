import { useRef } from "react";
import { fileText } from "#core/api/read-csv.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { tellFailure } from "#ui/status/failure-toasts.ts";

/** Reads a chosen file. The text goes to the handler of that moment, unless another file was chosen meanwhile. */
export function useFileText(onText: (text: string, file: File) => void) {
  const latest = useRef<File>(undefined);
  const take = useLatestCallback(onText);
  return (file: File) => {
    latest.current = file;
    fileText(file).then(
      (text) => latest.current === file && take(text, file),
      (error) => tellFailure(error, "Couldn't read the file"),
    );
  };
}
