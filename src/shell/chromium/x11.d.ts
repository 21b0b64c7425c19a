/** The package has no types of its own. The ones here cover what the shell and its test use. */
declare module "x11" {
  // A callback in Node's style. `value` is typed as present even next to an error, so check
  // `error` first.
  type Reply<Value> = (error: Error | null, value: Value) => void;

  export interface Client {
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void;
    /**
     * The two zeros leave the property in place and accept a value of any type. `offset` and
     * `length` count units of four bytes, so a length of 2 reads at most 8 bytes.
     */
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: 0,
      offset: number,
      length: number,
      reply: Reply<{ data: Buffer }>,
    ): void;
    ChangeWindowAttributes(window: number, values: { eventMask?: number; backgroundPixel?: number }): void;
    QueryTree(window: number, reply: Reply<{ children: number[] }>): void;
    GetGeometry(window: number, reply: Reply<{ width: number }>): void;
    GetWindowAttributes(window: number, reply: Reply<{ allEventMasks: number }>): void;
    AllocID(): number;
    CreateWindow(window: number, parent: number, ...shape: [...number[], { backgroundPixel: number }]): void;
    /**
     * Mode 0 replaces the old value. With 32 bits per item, the length of `data` has to be a
     * multiple of four bytes.
     */
    ChangeProperty(mode: 0, window: number, name: number, type: number, bits: 32, data: Buffer): void;
    MapWindow(window: number): void;
    /**
     * A width and height of 0 reach to the window's edges, so this clears all of it. With
     * `exposures` 1, the server also sends Expose events.
     */
    ClearArea(window: number, x: 0, y: 0, width: 0, height: 0, exposures: 0 | 1): void;
    on(
      type: "event",
      listener: (event: { name: string; wid: number; atom?: number; width?: number }) => void,
    ): void;
    on(type: "error", listener: () => void): void;
    terminate(): void;
  }

  const x11: {
    createClient(
      options: { shm: boolean; disableBigRequests: boolean },
      connected: Reply<{ screen: { root: number }[] }>,
    ): Client;
    eventMask: Record<"SubstructureNotify" | "PropertyChange", number>;
  };
  export default x11;
}
