/**
 * Keeps listeners in order by event name and calls them synchronously. A preventable event is an
 * ordinary one whose first argument carries `preventDefault`.
 */
type Listener = (...args: never[]) => void;

export class Emitter<Events extends { [E in keyof Events]: Listener }> {
  #listeners = new Map<keyof Events, Listener[]>();

  on<E extends keyof Events>(event: E, listener: Events[E]) {
    // Adding a listener builds a new array, so an `emit` already in progress finishes with its old
    // list.
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener]);
  }

  emit<E extends keyof Events>(event: E, ...args: Parameters<Events[E]>) {
    for (const listener of this.#listeners.get(event) ?? []) listener(...(args as never[]));
  }

  /** Emits an event that listeners can prevent, and returns whether one did. */
  emitPreventable<E extends keyof Events>(
    event: E,
    ...rest: Parameters<Events[E]> extends [unknown, ...infer Rest] ? Rest : never
  ): boolean {
    let isPrevented = false;
    const preventDefault = () => {
      isPrevented = true;
    };
    this.emit(event, ...([{ preventDefault }, ...(rest as unknown[])] as Parameters<Events[E]>));
    // Listeners aren't awaited, so a `preventDefault` called after an `await` comes too late to
    // count.
    return isPrevented;
  }
}
