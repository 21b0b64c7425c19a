import type { FileResponse } from "#core/api/client.ts";
import { type CsvValue, formatCsv } from "#core/api/csv.ts";
import { downloadBlob } from "#core/api/files.ts";
import { useWrite, type WriteOptions } from "./use-write.ts";

interface ExportOptions<Input>
  extends Pick<WriteOptions<Input, FileResponse>, "send" | "successMessage" | "errorMessage"> {
  /** The file name, if the service doesn't send one. */
  getFileName: (input: Input) => string;
}

/** Requests a file from the service and saves it. The `successMessage` toast appears once the file is saved. */
export const useExport = <Input = void>({ getFileName, successMessage, ...options }: ExportOptions<Input>) =>
  useWrite({
    ...options,
    onSuccess(response, input) {
      const message = typeof successMessage === "function" ? successMessage(response, input) : successMessage;
      downloadBlob(response.blob, response.filename ?? getFileName(input), { successMessage: message });
    },
  });

/**
 * Saves rows that are already on the page as a CSV file. The byte order mark tells spreadsheets that the text is UTF-8.
 */
export const saveCsv = (fileName: string, rows: readonly (readonly CsvValue[])[], successMessage?: string) =>
  downloadBlob(new Blob(["\ufeff", formatCsv(rows)], { type: "text/csv;charset=utf-8" }), fileName, {
    successMessage,
  });

/** Today's date in UTC, for file names. */
export const getFileDate = () => new Date().toISOString().slice(0, 10);
