/** The service's time: it follows the system's until somebody sets it. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  iso(): string;
  /** Stops the clock at a moment. */
  set(moment: number | string): void;
  /** Moves the clock on, whether it stands or runs. */
  advance(ms: number): void;
  /** Stands at a moment while something is done that belongs there. */
  during(moment: number, work: () => void): void;
  /** Now, also while it stands at an earlier moment for that. */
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

/** "Mar 5" and "Mar 2026", in UTC. */
export const DAY_NAME = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric", timeZone: "UTC" });
export const MONTH_NAME = new Intl.DateTimeFormat("en-US", {
  month: "short",
  year: "numeric",
  timeZone: "UTC",
});
