import type { FileAnswer } from "#core/api/client.ts";
import { type CsvValue, csvText } from "#core/api/csv.ts";
import { downloadBlob } from "#core/api/files.ts";
import { useWrite, type WriteOptions } from "./use-write.ts";

interface ExportOptions<Input> extends Pick<WriteOptions<Input, FileAnswer>, "send" | "says" | "fails"> {
  /** The file name, if the service doesn't send one. */
  name: (input: Input) => string;
}

/** Requests a file from the service and saves it. The `says` toast appears once the file is saved. */
export const useExport = <Input = void>({ name, says, ...options }: ExportOptions<Input>) =>
  useWrite({
    ...options,
    onSuccess(answer, input) {
      const words = typeof says === "function" ? says(answer, input) : says;
      downloadBlob(answer.blob, answer.filename ?? name(input), { says: words });
    },
  });

/**
 * Saves rows that are already on the page as a CSV file. The byte order mark tells spreadsheets that the text is UTF-8.
 */
export const saveCsv = (name: string, rows: readonly (readonly CsvValue[])[], says?: string) =>
  downloadBlob(new Blob(["\ufeff", csvText(rows)], { type: "text/csv;charset=utf-8" }), name, { says });

/** Today's date in UTC, for file names. */
export const fileDate = () => new Date().toISOString().slice(0, 10);
