import type { FileAnswer } from "#core/api/client.ts";
import { type CsvValue, csvText } from "#core/api/csv.ts";
import { downloadBlob } from "#core/api/files.ts";
import { useWrite, type WriteOptions } from "./use-write.ts";

interface ExportOptions<Input> extends Pick<WriteOptions<Input, FileAnswer>, "send" | "says" | "fails"> {
  /** For an answer that names no file. */
  name: (input: Input) => string;
}

/** Asks the service for a file and saves it. What it `says` comes once the file is there. */
export const useExport = <Input = void>({ name, says, ...options }: ExportOptions<Input>) =>
  useWrite({
    ...options,
    onSuccess(answer, input) {
      const words = typeof says === "function" ? says(answer, input) : says;
      downloadBlob(answer.blob, answer.filename ?? name(input), { says: words });
    },
  });

/** Saves rows that the page holds. The mark in front tells a spreadsheet that the text is UTF-8. */
export const saveCsv = (name: string, rows: readonly (readonly CsvValue[])[], says?: string) =>
  downloadBlob(new Blob(["\ufeff", csvText(rows)], { type: "text/csv;charset=utf-8" }), name, { says });

/** Today in UTC, as it stands in the names of files. */
export const fileDate = () => new Date().toISOString().slice(0, 10);
