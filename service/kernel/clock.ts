/** The service's clock. It follows the system clock until someone sets it. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  isoNow(): string;
  /** Stops the clock at this time. */
  stopAt(moment: number | string): void;
  /** Moves the clock forward, whether it's running or stopped. */
  advance(ms: number): void;
  /** Runs `callback` with the clock stopped at `time`. */
  runAt(time: number, callback: () => void): void;
  /** The current time, even inside `runAt`. */
  getActualTime(): number;
}

export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export function createClock(start?: number | string): Clock {
  let stoppedAt: number | undefined;
  let actualTime: number | undefined;
  let offset = 0;
  const clock: Clock = {
    now: () => stoppedAt ?? Date.now() + offset,
    isoNow: () => toIsoString(clock.now()),
    stopAt(moment) {
      const time = new Date(moment).getTime();
      if (Number.isNaN(time)) throw new RangeError(`Not a time: ${moment}`);
      stoppedAt = time;
    },
    advance(ms) {
      if (stoppedAt === undefined) offset += ms;
      else stoppedAt += ms;
    },
    runAt(time, callback) {
      const previous = { stoppedAt, actualTime };
      actualTime = clock.getActualTime();
      stoppedAt = time;
      try {
        callback();
      } finally {
        ({ stoppedAt, actualTime } = previous);
      }
    },
    getActualTime: () => actualTime ?? clock.now(),
  };
  if (start !== undefined) clock.stopAt(start);
  return clock;
}

export const toIsoString = (ms: number) => new Date(ms).toISOString();

/** "YYYY-MM-DD", in UTC. */
export const toIsoDate = (ms: number) => toIsoString(ms).slice(0, 10);

/** Days since 1970-01-01, in UTC. */
export const toUtcDay = (ms: number) => Math.floor(ms / DAY);

export const toIsoStringOrNull = (ms: number | null | undefined) => (ms == null ? null : toIsoString(ms));

/** "Mar 5", in UTC. */
export const DAY_FORMAT = new Intl.DateTimeFormat("en-US", {
  month: "short",
  day: "numeric",
  timeZone: "UTC",
});
/** "Mar 2026", in UTC. */
export const MONTH_FORMAT = new Intl.DateTimeFormat("en-US", {
  month: "short",
  year: "numeric",
  timeZone: "UTC",
});
