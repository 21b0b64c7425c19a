/** The service's clock. It follows the system clock until someone sets it. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  iso(): string;
  /** Stops the clock at this time. */
  set(moment: number | string): void;
  /** Moves the clock forward, whether it's running or stopped. */
  advance(ms: number): void;
  /** Runs `work` with the clock stopped at `moment`. */
  during(moment: number, work: () => void): void;
  /** The current time, even inside `during`. */
  present(): number;
}

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export function createClock(start?: number | string): Clock {
  let stopped: number | undefined;
  let present: number | undefined;
  let offset = 0;
  const clock: Clock = {
    now: () => stopped ?? Date.now() + offset,
    iso: () => iso(clock.now()),
    set(moment) {
      const time = new Date(moment).getTime();
      if (Number.isNaN(time)) throw new RangeError(`Not a time: ${moment}`);
      stopped = time;
    },
    advance(ms) {
      if (stopped === undefined) offset += ms;
      else stopped += ms;
    },
    during(moment, work) {
      const before = { stopped, present };
      present = clock.present();
      stopped = moment;
      try {
        work();
      } finally {
        ({ stopped, present } = before);
      }
    },
    present: () => present ?? clock.now(),
  };
  if (start !== undefined) clock.set(start);
  return clock;
}

export const iso = (ms: number) => new Date(ms).toISOString();

/** "YYYY-MM-DD", in UTC. */
export const isoDate = (ms: number) => iso(ms).slice(0, 10);

/** Days since 1970-01-01, in UTC. */
export const dayOf = (ms: number) => Math.floor(ms / DAY);

export const isoOrNull = (ms: number | null | undefined) => (ms == null ? null : iso(ms));

/** "Mar 5", in UTC. */
export const DAY_NAME = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", timeZone: "UTC" });
/** "Mar 2026", in UTC. */
export const MONTH_NAME = new Intl.DateTimeFormat("en-US", {
  month: "short",
  year: "numeric",
  timeZone: "UTC",
});
