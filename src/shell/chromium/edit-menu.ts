export type EditCommand = "cut" | "copy" | "paste" | "selectAll";

/**
 * A release's menu for fields and selected text; the browser's own would offer its developer tools. The page sees none
 * of the presses meant for it, so focus, selection and open dialogs stay as they are. Its source text is sent to the
 * page, so it can use nothing but its argument.
 */
export function editMenu(binding: string) {
  type Entry = { command: EditCommand; item: HTMLElement };
  const send = (globalThis as unknown as Record<string, (text: string) => void>)[binding]!;
  const LABELS = { cut: "Cut", copy: "Copy", paste: "Paste", selectAll: "Select all" };
  const host = document.createElement("div");
  // A shadow keeps the page's styles away.
  const menu = host.attachShadow({ mode: "open" }).appendChild(document.createElement("div"));
  menu.role = "menu";
  menu.popover = "manual";
  menu.style.cssText =
    "margin:0;padding:4px;min-width:120px;border:1px solid GrayText;border-radius:8px;" +
    "font:13px/1.4 system-ui,sans-serif;pointer-events:auto;cursor:default";
  let entries: Entry[] = [];
  let marked: Entry | undefined;

  function commandsFor(target: EventTarget | undefined): EditCommand[] {
    const isField = target instanceof Element && target.matches(":read-write");
    if (String(getSelection())) return isField ? ["cut", "copy", "paste", "selectAll"] : ["copy"];
    return isField ? ["paste", "selectAll"] : [];
  }

  function show(commands: EditCommand[], x: number, y: number) {
    entries = commands.map((command) => {
      const item = Object.assign(document.createElement("div"), { role: "menuitem" });
      item.textContent = LABELS[command];
      item.style.cssText = "padding:4px 12px;border-radius:4px";
      return { command, item };
    });
    marked = undefined;
    menu.replaceChildren(...entries.map(({ item }) => item));
    document.documentElement.append(host);
    menu.showPopover();
    menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth)}px`;
    menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight)}px`;
  }

  function mark(entry: Entry | undefined) {
    marked = entry;
    for (const { item } of entries) item.style.background = item === entry?.item ? "#8885" : "";
  }

  function choose() {
    host.remove();
    if (marked) send(JSON.stringify({ edit: marked.command }));
  }

  /** Only what a person does counts: a script that could choose "Paste" could read the clipboard. */
  function whileOpen<Type extends keyof WindowEventMap>(
    type: Type,
    take: (event: WindowEventMap[Type], entry: Entry | undefined) => boolean,
  ) {
    const listen = (event: WindowEventMap[Type]) => {
      if (!host.isConnected || !event.isTrusted) return;
      const entry = entries.find(({ item }) => event.composedPath().includes(item));
      if (!take(event, entry)) return host.remove();
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    addEventListener(type, listen, { capture: true });
  }

  addEventListener("contextmenu", (event) => {
    if (event.defaultPrevented || !event.isTrusted) return;
    event.preventDefault();
    const commands = commandsFor(event.composedPath()[0]);
    if (commands.length > 0) show(commands, event.clientX, event.clientY);
  });
  for (const type of ["wheel", "blur", "resize"] as const) whileOpen(type, () => false);
  whileOpen("pointerdown", (_event, entry) => entry !== undefined);
  whileOpen("pointermove", (_event, entry) => {
    mark(entry);
    return true;
  });
  whileOpen("click", (_event, entry) => {
    mark(entry);
    choose();
    return true;
  });
  whileOpen("keydown", ({ key }) => {
    const at = marked ? entries.indexOf(marked) : -1;
    if (key === "ArrowDown") mark(entries[(at + 1) % entries.length]);
    else if (key === "ArrowUp") mark(entries.at(Math.max(at, 0) - 1));
    else if (key === "Enter") choose();
    else if (key === "Escape") host.remove();
    else return false;
    return true;
  });
}
