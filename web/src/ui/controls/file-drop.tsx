/*
 * Lets users drop or pick one file. Both ways end in selectFile, which checks the size and then
 * either shows an error or stores the file and reports it to the caller. The label wraps the
 * hidden input, so a click anywhere in the area opens the file picker, and the drag handlers sit
 * on the same label.
 */
import { Upload } from "lucide-react";
import { type DragEvent, useState } from "react";
import { FILE_DROP_MAX_BYTES } from "#core/api/limits.ts";
import { formatBytes } from "#shared/format.ts";
import { mergeClasses } from "../merge-classes.ts";
import { useDisabled } from "./use-disabled.ts";

interface FileDropProps {
  /** The file types that the file picker offers. Dropped files are only checked for their size. */
  accept?: string;
  /**
   * Called only for files that pass the size check, and not for initialFile.
   */
  onFile: (file: File) => void;
  /** A file that the user chose earlier. */
  initialFile?: File;
  disabled?: boolean;
  label?: string;
  hint?: string;
  /**
   * The limit is inclusive: with 1024, a file of 1024 bytes passes and one of 1025 doesn't.
   */
  maxBytes?: number;
  /** Makes the area only one line high, to leave room for more important content below. */
  isCompact?: boolean;
  className?: string;
}

/** A field for one file, which users can drop or pick. Files above the limit are rejected with an error. */
export function FileDrop({
  accept,
  onFile,
  initialFile,
  disabled = false,
  label = "Drop a file here or browse",
  hint,
  maxBytes = FILE_DROP_MAX_BYTES,
  isCompact = false,
  className,
}: FileDropProps) {
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  // initialFile only sets the first value. A later change of the prop has no effect while the
  // field stays mounted.
  const [selectedFile, setSelectedFile] = useState(initialFile);
  const [error, setError] = useState<string>();

  const selectFile = (file: File | undefined) => {
    // There is no file if the user dropped something else, such as text. The selection and any
    // error then stay as they are.
    if (!file) return;
    if (file.size > maxBytes) {
      // Returns without touching selectedFile, so the last accepted file remains shown next to the
      // error.
      setError(`That file is ${formatBytes(file.size)}. The limit is ${formatBytes(maxBytes)}.`);
      return;
    }
    setError(undefined);
    setSelectedFile(file);
    onFile(file);
  };

  const handleDrop = (event: DragEvent) => {
    // Must also run while disabled, or the browser would open the dropped file and leave the page.
    event.preventDefault();
    // A drop ends the drag without a dragleave event, so the highlight has to be cleared here.
    setIsDraggedOver(false);
    if (!disabled) selectFile(event.dataTransfer.files[0]);
  };

  return (
    <div data-slot="file-drop" className={mergeClasses("grid gap-1.5", className)}>
      <label
        data-over={isDraggedOver || undefined}
        onDragOver={(event) => {
          // Browsers fire drop only where dragover was canceled. A disabled field cancels it too,
          // so that handleDrop gets the chance to stop the browser.
          event.preventDefault();
          if (!disabled) setIsDraggedOver(true);
        }}
        onDragLeave={({ currentTarget, relatedTarget }) => {
          // Moving onto the icon or text inside the label also fires dragleave. Only a target
          // outside clears the highlight, and so does null, as when the pointer leaves the window.
          if (!currentTarget.contains(relatedTarget as Node | null)) setIsDraggedOver(false);
        }}
        onDrop={handleDrop}
        className={mergeClasses(
          "rounded-card border border-line-2 border-dashed px-4 text-center text-copy text-ink-2 outline-focus transition-colors",
          isCompact
            ? "flex min-h-ctl flex-wrap items-center justify-center gap-x-3 py-1"
            : "grid content-center justify-items-center gap-0.5 py-6",
          "hover:border-ink-3 hover:bg-hover has-focus-visible:outline-2 has-focus-visible:outline-offset-2 data-over:border-accent data-over:border-solid data-over:bg-accent-soft",
          disabled && "opacity-50 hover:border-line-2 hover:bg-transparent",
        )}
      >
        <input
          type="file"
          accept={accept}
          {...useDisabled({ disabled })}
          className="sr-only"
          onChange={({ currentTarget }) => {
            selectFile(currentTarget.files?.[0]);
            // Without this reset, picking the same file again would fire no change event. It must
            // follow the read above, because it empties the list of files.
            currentTarget.value = "";
          }}
        />
        <Upload aria-hidden="true" className={isCompact ? "size-4 text-ink-3" : "mb-1.5 size-5 text-ink-3"} />
        <span className="font-medium text-ink">{label}</span>
        {hint && <span className="text-label text-ink-3">{hint}</span>}
        {selectedFile && (
          <span className={mergeClasses("break-all text-label", !isCompact && "mt-1")}>
            Selected: {selectedFile.name} ({formatBytes(selectedFile.size)})
          </span>
        )}
      </label>
      {error && (
        <p role="alert" className="text-label text-negative">
          {error}
        </p>
      )}
    </div>
  );
}
