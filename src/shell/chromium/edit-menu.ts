export type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "delete" | "selectAll";
type FieldCommand = "cut" | "copy" | "paste" | "selectAll";

/**
 * Shows our own context menu for fields and selected text. Release builds use it, because the browser's menu
 * includes developer tools. The page doesn't receive the events that control the menu, so its focus,
 * selection and open dialogs don't change. This function runs in the page, so it can only use its arguments.
 */
export function installEditMenu(binding: string, styles: string) {
  type Entry = { command: FieldCommand; item: HTMLElement };
  const send = (globalThis as unknown as Record<string, (text: string) => void>)[binding]!;
  const LABELS = { cut: "Cut", copy: "Copy", paste: "Paste", selectAll: "Select all" };
  const host = document.createElement("div");
  // Isolates the menu from the page's styles.
  const root = host.attachShadow({ mode: "open" });
  const menu = root.appendChild(document.createElement("div"));
  menu.role = "menu";
  menu.popover = "manual";
  menu.className = "box";
  // Let the menu react to the pointer even while the page shows a dialog.
  menu.style.pointerEvents = "auto";
  let entries: Entry[] = [];
  let highlightedEntry: Entry | undefined;

  function getCommands(target: EventTarget | undefined): FieldCommand[] {
    const isField = target instanceof Element && target.matches(":read-write");
    if (String(getSelection())) return isField ? ["cut", "copy", "paste", "selectAll"] : ["copy"];
    return isField ? ["paste", "selectAll"] : [];
  }

  function showMenu(commands: FieldCommand[], x: number, y: number) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(styles);
    root.adoptedStyleSheets = [sheet];
    entries = commands.map((command) => {
      const item = Object.assign(document.createElement("div"), { role: "menuitem" });
      item.textContent = LABELS[command];
      item.className = "item";
      return { command, item };
    });
    highlightedEntry = undefined;
    menu.replaceChildren(...entries.map(({ item }) => item));
    document.documentElement.append(host);
    menu.showPopover();
    menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth)}px`;
    menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight)}px`;
  }

  function highlight(entry: Entry | undefined) {
    highlightedEntry = entry;
    for (const { item } of entries) item.classList.toggle("marked", item === entry?.item);
  }

  const closeMenu = () => host.remove();

  function runHighlighted() {
    closeMenu();
    if (highlightedEntry) send(JSON.stringify({ edit: highlightedEntry.command }));
  }

  /**
   * Handles an event while the menu is open. Ignores events from scripts, which could otherwise choose
   * "Paste" to read the clipboard.
   */
  function handleWhileOpen<Type extends keyof WindowEventMap>(
    type: Type,
    handler: (event: WindowEventMap[Type], entry: Entry | undefined) => void,
  ) {
    const listener = (event: WindowEventMap[Type]) => {
      if (!host.isConnected || !event.isTrusted) return;
      const entry = entries.find(({ item }) => event.composedPath().includes(item));
      handler(event, entry);
    };
    addEventListener(type, listener, { capture: true });
  }

  function hideFromPage(event: Event) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  addEventListener("contextmenu", (event) => {
    if (event.defaultPrevented || !event.isTrusted) return;
    event.preventDefault();
    const [target] = event.composedPath();
    const commands = getCommands(target);
    if (commands.length > 0) showMenu(commands, event.clientX, event.clientY);
  });
  for (const type of ["wheel", "blur", "resize"] as const) handleWhileOpen(type, closeMenu);
  handleWhileOpen("pointerdown", (event, entry) => {
    if (entry) hideFromPage(event);
    else closeMenu();
  });
  handleWhileOpen("pointermove", (event, entry) => {
    hideFromPage(event);
    highlight(entry);
  });
  handleWhileOpen("click", (event, entry) => {
    hideFromPage(event);
    highlight(entry);
    runHighlighted();
  });
  handleWhileOpen("keydown", (event) => {
    const { key } = event;
    if (["ArrowDown", "ArrowUp", "Enter", "Escape"].includes(key)) hideFromPage(event);
    const index = highlightedEntry ? entries.indexOf(highlightedEntry) : -1;
    if (key === "ArrowDown") highlight(entries[(index + 1) % entries.length]);
    // Before the first entry comes the last one, which is `at(-1)`.
    else if (key === "ArrowUp") highlight(entries.at(Math.max(index, 0) - 1));
    else if (key === "Enter") runHighlighted();
    else closeMenu();
  });
}
