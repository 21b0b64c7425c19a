import { DAY } from "../kernel/clock.ts";
import { createRandom, hash } from "../kernel/random.ts";

export interface Seller {
  /** "A" and 13 letters or digits, as on Amazon. */
  id: string;
  /** Null for the few sellers whose storefront doesn't show a name. */
  name: string | null;
  businessName: string;
  city: string;
  /** The state or province code, in countries that have them. */
  region: string | null;
  /** The two-letter country code. */
  country: string;
  postalCode: string;
  /** The percentage of positive ratings. */
  rating: number;
  ratingCount: number;
  /** When the seller joined, in milliseconds since the epoch. */
  joinedAt: number;
  /** The seed for everything random about this seller. */
  seed: number;
}

export const AMAZON: Seller = {
  id: "ATVPDKIKX0DER",
  name: "Amazon.com",
  businessName: "Amazon.com Services LLC",
  city: "Seattle",
  region: "WA",
  country: "US",
  postalCode: "98109",
  rating: 98,
  ratingCount: 1_000_000,
  joinedAt: Date.UTC(1995, 6, 16),
  seed: 1,
};

const LOCATIONS =
  `Austin,TX,US,78701|Dallas,TX,US,75201|Houston,TX,US,77002|Brooklyn,NY,US,11201|Buffalo,NY,US,14202
Miami,FL,US,33101|Tampa,FL,US,33602|Orlando,FL,US,32801|Los Angeles,CA,US,90012|San Diego,CA,US,92101
Sacramento,CA,US,95814|Chicago,IL,US,60601|Columbus,OH,US,43215|Cleveland,OH,US,44113|Denver,CO,US,80202
Portland,OR,US,97204|Seattle,WA,US,98101|Spokane,WA,US,99201|Phoenix,AZ,US,85004|Salt Lake City,UT,US,84101
Minneapolis,MN,US,55401|Nashville,TN,US,37203|Atlanta,GA,US,30303|Charlotte,NC,US,28202|Edison,NJ,US,08817
Lakewood,NJ,US,08701|Boston,MA,US,02108|Pittsburgh,PA,US,15222|Las Vegas,NV,US,89101|Boise,ID,US,83702
Shenzhen,,CN,518000|Guangzhou,,CN,510000|Yiwu,,CN,322000|Toronto,ON,CA,M5H 2N2|Vancouver,BC,CA,V6B 1A1|Leeds,,GB,LS1 4DY`
    .split(/[|\n]/)
    .map((line) => line.split(",") as [string, string, string, string]);

const FIRST_WORDS =
  `Amber Autumn Bay Bell Blue Bright Brook Canyon Cedar Clear Clover Coast Copper Coral Crown Delta Eagle
East Echo Elm Ember Fair Falcon Fox Glen Golden Granite Green Hazel Heron High Iron Ivy Juniper Lake Laurel Linden Lone
Maple Meadow Mill North Oak Olive Otter Pearl Pine Prairie Quail Raven Red River Sage Silver South Stone Summit Union
West Willow`.split(/\s+/);
const SECOND_WORDS =
  `Arch Barn Basin Bend Bluff Bridge Cart Corner Cove Crate Creek Crest Crossing Dock Falls Ferry Field Forge
Gate Grove Harbor Haven Hill Hollow House Isle Landing Lane Ledge Loft Park Pass Peak Pier Point Ridge Road Row Shore
Springs Street Trail Valley Way`.split(/\s+/);
const LAST_WORDS = "Goods Supply Trading Outlet Market Direct Wholesale Mercantile Deals Brands".split(" ");

/**
 * The number of large sellers, who are first in the list and have most of the offers. The others sell one or two
 * products.
 */
export const LARGE_SELLER_COUNT = 1500;

/**
 * Returns a different name for each of up to 26,400 sellers. The step has no common factor with that number, and
 * changes all three words from one seller to the next.
 */
function createSellerName(index: number): string {
  const nameCount = FIRST_WORDS.length * SECOND_WORDS.length * LAST_WORDS.length;
  const nameNumber = (index * 16_337) % nameCount;
  const firstWord = FIRST_WORDS[nameNumber % FIRST_WORDS.length];
  const rest = Math.floor(nameNumber / FIRST_WORDS.length);
  const secondWord = SECOND_WORDS[rest % SECOND_WORDS.length];
  const lastWord = LAST_WORDS[Math.floor(rest / SECOND_WORDS.length)];
  return `${firstWord} ${secondWord} ${lastWord}`;
}

/** The sellers, largest first. */
export function createSellers(seed: string, count: number): readonly Seller[] {
  const rng = createRandom(`${seed} sellers`);
  return Array.from({ length: count }, (_, index) => {
    const id = `A${rng.text(13, "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")}`;
    const name = createSellerName(index);
    const [city, region, country, postalCode] = rng.pick(LOCATIONS);
    const years = rng.between(0.3, 12);
    return {
      id,
      name: index % 200 === 57 ? null : name,
      businessName: `${name} ${country === "US" ? rng.pick(["LLC", "Inc."]) : "Ltd."}`,
      city,
      region: region || null,
      country,
      postalCode,
      rating: Math.round(100 - rng.next() ** 3 * 28),
      ratingCount: Math.round((60_000 * years * rng.between(0.4, 1.2)) / (index + 3)) + rng.int(1, 9),
      joinedAt: Date.UTC(2024, 0, 1) - Math.round(years * 365) * DAY,
      seed: hash(id),
    };
  });
}
