/** A menu as shown in the page. "&" comes before its access key, and null is a separator. */
export interface DrawnMenu {
  label: string;
  items: (DrawnEntry | null)[];
}

export interface DrawnEntry {
  label: string;
  keys: string;
  /** The index of the item's action. Null if the item can't be clicked and only shows its shortcut. */
  entry: number | null;
  /** Whether the browser handles the shortcut itself. */
  isBrowsers?: boolean;
}

/**
 * Shows the application's menus over the page when the user presses Alt, or Alt and an access key. This
 * function runs in the page, so it can only use its arguments.
 */
export function menuBar(binding: string, menus: DrawnMenu[], styles: string) {
  type Menu = { title: HTMLElement; list: HTMLElement; letter: string };
  const send = (globalThis as unknown as Record<string, (text: string) => void>)[binding]!;
  if (window !== top || menus.length === 0) return;

  const part = (role: string, name: string, ...content: (string | Node)[]) => {
    const made = document.createElement("div");
    made.role = role;
    made.className = name;
    made.append(...content);
    return made;
  };
  const lines = new Map<HTMLElement, number>();
  const all = menus.map(({ label, items }): Menu => {
    const [before = "", rest = ""] = label.split("&");
    const letter = document.createElement("u");
    letter.textContent = rest.slice(0, 1);
    const entries = items.map((item) => {
      if (!item) return part("separator", "line");
      const keys = part("presentation", "keys", item.keys.replace("CmdOrCtrl", "Ctrl"));
      const line = part("menuitem", "item", item.label, keys);
      if (item.entry === null) line.ariaDisabled = "true";
      else {
        line.tabIndex = -1;
        lines.set(line, item.entry);
      }
      return line;
    });
    const title = part("menuitem", "item title", before, letter, rest.slice(1));
    title.tabIndex = -1;
    return { title, list: part("menu", "box list", ...entries), letter: letter.textContent.toLowerCase() };
  });

  const host = document.createElement("div");
  // Isolates the menus from the page's styles.
  const root = host.attachShadow({ mode: "open" });
  const dialog = document.createElement("dialog");
  dialog.className = "box bar";
  dialog.ariaLabel = "Menu";
  dialog.role = "menubar";
  dialog.append(...all.map(({ title, list }) => part("presentation", "menu", title, list)));
  root.append(dialog);
  // Check `open`, because this event fires late, when the menu may already be open again.
  dialog.addEventListener("close", () => dialog.open || host.remove());

  /** The menu that is open. */
  let shown: Menu | undefined;

  function show(menu: Menu | undefined, mark: HTMLElement | undefined = menu?.title) {
    shown = menu;
    for (const { list } of all) list.hidden = list !== menu?.list;
    mark?.focus();
  }
  function open(menu?: Menu) {
    if (!dialog.open) {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(styles);
      root.adoptedStyleSheets = [sheet];
      document.documentElement.append(host);
      dialog.showModal();
    }
    show(menu, menu ? entriesOf(menu)[0] : all[0]!.title);
  }
  const entriesOf = ({ list }: Menu) => [...lines.keys()].filter((line) => list.contains(line));

  function choose(place: HTMLElement | undefined) {
    const menu = all.find(({ title }) => title === place);
    if (menu) return show(menu, entriesOf(menu)[0]);
    const entry = place && lines.get(place);
    if (entry === undefined) return;
    // Close the dialog first, so that edit commands go to the field that had the focus before.
    dialog.close();
    send(JSON.stringify({ chosen: entry }));
  }

  function press(key: string) {
    const marked = root.activeElement as HTMLElement;
    const at = all.findIndex(({ title, list }) => title === marked || list.contains(marked));
    const entries = shown ? entriesOf(shown) : [];
    const line = entries.indexOf(marked);
    const next = (step: number) => all.at((at + step) % all.length)!;
    const lettered = all.find(({ letter }) => letter === key.toLowerCase());
    if (key === "ArrowRight" || key === "ArrowLeft") {
      const menu = next(key === "ArrowRight" ? 1 : -1);
      if (shown) show(menu, entriesOf(menu)[0]);
      else menu.title.focus();
    } else if (key === "ArrowDown" || key === "ArrowUp") {
      const isDown = key === "ArrowDown";
      if (!shown) show(all[at], entriesOf(all[at]!).at(isDown ? 0 : -1));
      else entries.at(isDown ? (line + 1) % entries.length : Math.max(line, 0) - 1)?.focus();
    } else if (key === "Home") (entries[0] ?? all[0]!.title).focus();
    else if (key === "End") (entries.at(-1) ?? all.at(-1)!.title).focus();
    else if (key === "Enter" || key === " ") choose(marked);
    else if (key === "Escape" && shown) show(undefined, shown.title);
    else if (key === "Escape" || key === "Tab") dialog.close();
    else if (lettered) open(lettered);
  }

  let isAlone = false;
  const onKey = (type: "keydown" | "keyup", take: (event: KeyboardEvent) => boolean) =>
    addEventListener(
      type,
      (event) => {
        // Ignore events from scripts, which could otherwise choose "Paste" to read the clipboard.
        if (!event.isTrusted || !take(event)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      { capture: true },
    );
  onKey("keydown", ({ key, repeat, altKey, ctrlKey, metaKey, shiftKey }) => {
    isAlone = key === "Alt" && !repeat;
    if (key === "Alt") return false;
    const hasModifier = ctrlKey || metaKey || shiftKey;
    const menu = altKey && !hasModifier && all.find(({ letter }) => letter === key.toLowerCase());
    // Check this before `press` closes the dialog. Otherwise, Enter would also submit the form behind it.
    const isTaken = Boolean(menu) || dialog.open;
    if (menu) open(menu);
    else if (dialog.open && !hasModifier) press(key);
    return isTaken;
  });
  onKey("keyup", ({ key }) => {
    if (key !== "Alt" || !isAlone) return false;
    if (dialog.open) dialog.close();
    else open();
    return true;
  });
  // Don't open the menu if Alt was held for a click, or to switch windows.
  const forget = () => {
    isAlone = false;
  };
  for (const type of ["pointerdown", "wheel", "blur"]) {
    addEventListener(type, forget, { capture: true, passive: true });
  }

  const placeOf = (event: Event) =>
    event
      .composedPath()
      .find((node): node is HTMLElement => node instanceof HTMLElement && node.tabIndex === -1);
  dialog.addEventListener("pointermove", (event) => {
    const place = placeOf(event);
    if (!place || place === root.activeElement) return;
    const menu = all.find(({ title }) => title === place);
    if (menu && shown) show(menu);
    else place.focus();
  });
  // Keep the text selected in the page.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  dialog.addEventListener("click", (event) => {
    if (!event.isTrusted) return;
    if (event.target === dialog) dialog.close();
    else choose(placeOf(event));
  });
}
