/*
 * Shows the settings page for SKU formats: the editor when it is open, the saved formats and a
 * table of the tokens. The page holds which format is being edited, and the list and the "New
 * format" button change that state. The formats come from a query, and the editor gets its format
 * from the latest result where possible. Users who can't submit get a notice and the formats, but
 * no way to open the editor.
 */
import { Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { SettingsFrame } from "#features/settings/settings-frame.tsx";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { useListingPermissions } from "../data/permissions.ts";
import { useSkuTemplates } from "../data/queries.ts";
import { BUILTIN_SKU_FORMAT } from "../offer-terms.ts";
import { Code } from "../parts/badges.tsx";
import { ListingRoleNotice, Note } from "../parts/notices.tsx";
import { FormatList } from "./format-list.tsx";
import { SkuFormatEditor } from "./sku-format-editor.tsx";
import { SKU_TEMPLATE_TOKENS } from "./tokens.ts";

const PAGE = byLayout<{
  description: string;
  renderCount: (count: number) => ReactNode;
  loadingRows: number;
  emptyText: ReactNode;
  /**
   * If true, the "New format" button disappears while the editor is open. If false, it stays and
   * is disabled only during creation, so the user can go from editing a format straight to a new
   * one.
   */
  hidesNewWhileEditing: boolean;
}>(
  {
    description: `Without a format of your own, SKUs follow the built-in ${BUILTIN_SKU_FORMAT}. A SKU is checked against your existing SKUs before it's used.`,
    renderCount: formatInteger,
    loadingRows: 3,
    emptyText: "New offers without a SKU use the built-in format until you create one.",
    hidesNewWhileEditing: true,
  },
  {
    description:
      "How a SKU is built when an offer leaves it blank. The default format is used unless an offer names another.",
    renderCount: String,
    loadingRows: 4,
    emptyText: (
      <>
        Until you add one, blank SKUs use the built-in format <Code>{BUILTIN_SKU_FORMAT}</Code>.
      </>
    ),
    hidesNewWhileEditing: false,
  },
);

/**
 * Connects the query, the permissions and the editor state. The editor is keyed by the id of the
 * chosen format, so picking another format, or going from editing to creating, starts it afresh
 * instead of carrying over typed text. New data for the same format leaves the key unchanged, and
 * the editor stays mounted.
 */
export function SkuFormatsPage() {
  const { canSubmit } = useListingPermissions();
  const formatsQuery = useSkuTemplates();
  // Undefined until the formats have loaded. The editor's `isFirst` is then false, because an
  // unknown list isn't treated as an empty one.
  const formats = formatsQuery.data;
  /** Null while the editor is closed. `template` is null for a new format. */
  const [editor, setEditor] = useState<{ template: SkuTemplate | null } | null>(null);
  const template = editor?.template ?? null;
  // Looks up the current version of the format, because `template` is a copy from the moment
  // "Edit" was clicked. If a colleague has deleted the format, nothing is found and the editor
  // falls back to that copy, which keeps the user's edits on screen. For a new format, the id is
  // undefined and matches nothing.
  const storedTemplate = formats?.find(({ id }) => id === template?.id);
  // Checks the permission as well, so the editor also goes away if the user loses the right to
  // submit while it is open.
  const isEditorOpen = canSubmit && editor !== null;
  // Both conditions are needed, because `template` is null for a closed editor as well as for a
  // new format.
  const isCreating = editor !== null && template === null;

  return (
    <SettingsFrame
      actions={
        canSubmit &&
        !(isEditorOpen && PAGE.hidesNewWhileEditing) && (
          <Button variant="primary" disabled={isCreating} onClick={() => setEditor({ template: null })}>
            <Plus aria-hidden="true" />
            New format
          </Button>
        )
      }
    >
      {!canSubmit && (
        <ListingRoleNotice>
          Managing SKU formats needs an admin or owner. You can see them and use them on new offers.
        </ListingRoleNotice>
      )}
      {isEditorOpen && (
        <SkuFormatEditor
          key={template?.id}
          template={storedTemplate ?? template}
          isFirst={formats?.length === 0}
          onDone={() => setEditor(null)}
        />
      )}
      <SettingsSection
        id="formats"
        title="Formats"
        description={PAGE.description}
        actions={formats && formats.length > 0 && <Note>{PAGE.renderCount(formats.length)} saved</Note>}
      >
        <QueryContent
          query={formatsQuery}
          dataName="your SKU formats"
          loading={<TableSkeleton rows={PAGE.loadingRows} />}
        >
          {(formats) =>
            formats.length === 0 ? (
              <EmptyState title="No SKU formats yet">{PAGE.emptyText}</EmptyState>
            ) : (
              <FormatList formats={formats} onEdit={(format) => setEditor({ template: format })} />
            )
          }
        </QueryContent>
      </SettingsSection>
      <SettingsSection
        id="tokens"
        title="Tokens"
        description="Put these in a pattern; anything else is kept as typed."
      >
        <PlainTable
          caption="SKU format tokens"
          rows={SKU_TEMPLATE_TOKENS}
          columns={[
            { header: "Token", cell: ({ token }) => <Code>{token}</Code> },
            { header: "What it becomes", cell: ({ help }) => help, className: "text-ink-2" },
          ]}
        />
      </SettingsSection>
    </SettingsFrame>
  );
}
