/*
 * Lists the saved keyword lists and, for users who can edit, offers creating, editing and deleting
 * them. One editor at most is open, above the rows, and both the New list button and a row's Edit
 * action open it through the same function, which first asks whether the current one may close.
 * Deleting invalidates the shared lists query, which the analysis form also reads for its choice
 * of sources.
 */
import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { KeywordList } from "#core/api/records/market.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { type RowActionSet, RowActions } from "#ui/table/row-actions.tsx";
import { KeywordListEditor } from "./keyword-list-editor.tsx";
import { useKeywordLists } from "./use-keyword-lists.ts";

export function KeywordListsPanel({ canEdit }: { canEdit: boolean }) {
  const { data: lists, error, refetch } = useKeywordLists();
  // Undefined while no editor is open. An editor without a list is for a new one.
  const [editor, setEditor] = useState<{ key: string; list?: KeywordList }>();
  // The same value goes to the closing question and to the context around the editor, which
  // connects the two.
  const closingPart = useClosingPart();
  // Nothing changes if the user declines to close. Otherwise the fresh random key makes React
  // mount a new editor, even for the list that is already open, so no field state carries over
  // from the previous one.
  const openEditor = async (list?: KeywordList) =>
    (await confirmClose(closingPart)) && setEditor({ key: crypto.randomUUID(), list });
  const deleteList = useWrite({
    send: endpoints.deleteKeywordList,
    invalidates: [qk.keywordLists],
  });

  return (
    <Panel
      title="Keyword lists"
      description="Your own keyword research, saved for listing checks."
      actions={
        canEdit && (
          <Button type="button" size="sm" onClick={() => openEditor()}>
            <Plus aria-hidden="true" /> New list
          </Button>
        )
      }
    >
      {editor && (
        <ClosingPartContext value={closingPart}>
          <KeywordListEditor
            key={editor.key}
            list={editor.list}
            // A slow save must not close another editor that the user has opened in the meantime.
            onClose={() => setEditor((current) => (current === editor ? undefined : current))}
          />
        </ClosingPartContext>
      )}
      {error ? (
        <ErrorState error={error} dataName="your keyword lists" onRetry={refetch} />
      ) : lists?.length === 0 ? (
        <MutedParagraph>
          No keyword lists yet.{canEdit && " Create one with New list, then pick it in the listing analysis."}
        </MutedParagraph>
      ) : (
        lists && (
          <ul className="-my-2">
            {lists.map((list) => (
              <ListRow
                key={list.id}
                list={list}
                canEdit={canEdit}
                onEdit={() => openEditor(list)}
                onDelete={() => deleteList.run(list.id)}
              />
            ))}
          </ul>
        )
      )}
    </Panel>
  );
}

interface ListRowProps {
  list: KeywordList;
  canEdit: boolean;
  onEdit: () => void;
  onDelete: () => void;
}

/**
 * Builds the actions once and uses them twice, in the row's menu and as icon buttons, so both
 * offer the same choices.
 */
function ListRow({ list, canEdit, onEdit, onDelete }: ListRowProps) {
  const { name } = list;
  const keywords = list.keywords ?? [];
  const asins = list.asins ?? [];
  const allActions = [
    { verb: "Edit", icon: Pencil, onSelect: onEdit },
    { verb: "Delete", icon: Trash2, onSelect: onDelete, destructive: true },
  ];
  // Without the right to edit, the empty array removes the menu entries and the buttons together.
  const actions = canEdit ? allActions : [];
  const menu: RowActionSet["menu"] = actions.map((action) => ({ ...action, label: `${action.verb} list` }));
  // Names the first six keywords at most and mentions ASINs only if there are some: the keywords
  // "a b", "c" and "d" without ASINs give "3 keywords · a b, c, d". The text may be cut off on
  // screen, so it is also the paragraph's title.
  const summary = `${keywords.length} keywords · ${keywords.slice(0, 6).join(", ")}${asins.length > 0 ? ` · ${asins.length} ASINs` : ""}`;
  return (
    <RowActions actions={{ menu }}>
      <li className="flex items-center gap-1 border-rule not-first:border-t py-2">
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium text-copy text-ink">{name}</p>
          <p title={summary} className="truncate text-ink-3 text-label">
            {summary}
          </p>
        </div>
        {actions.map(({ verb, icon: Icon, onSelect }) => (
          <Button
            key={verb}
            type="button"
            variant="ghost"
            size="icon-sm"
            aria-label={`${verb} ${name}`}
            title={`${verb} list`}
            onClick={onSelect}
          >
            <Icon aria-hidden="true" />
          </Button>
        ))}
      </li>
    </RowActions>
  );
}
