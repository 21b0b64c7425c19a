import { DAY } from "../kernel/clock.ts";
import { random } from "../kernel/random.ts";

export interface Seller {
  /** "A" and 13 letters or digits, as the marketplace writes it. */
  id: string;
  name: string;
  businessName: string;
  city: string;
  /** The state's or province's code, where the country has them. */
  region: string | null;
  /** Two letters. */
  country: string;
  postalCode: string;
  /** Share of good ratings in percent. */
  rating: number;
  ratingCount: number;
  /** Milliseconds since the epoch. */
  since: number;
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
  since: Date.UTC(1995, 6, 16),
};

const PLACES =
  `Austin,TX,US,78701|Dallas,TX,US,75201|Houston,TX,US,77002|Brooklyn,NY,US,11201|Buffalo,NY,US,14202
Miami,FL,US,33101|Tampa,FL,US,33602|Orlando,FL,US,32801|Los Angeles,CA,US,90012|San Diego,CA,US,92101
Sacramento,CA,US,95814|Chicago,IL,US,60601|Columbus,OH,US,43215|Cleveland,OH,US,44113|Denver,CO,US,80202
Portland,OR,US,97204|Seattle,WA,US,98101|Spokane,WA,US,99201|Phoenix,AZ,US,85004|Salt Lake City,UT,US,84101
Minneapolis,MN,US,55401|Nashville,TN,US,37203|Atlanta,GA,US,30303|Charlotte,NC,US,28202|Edison,NJ,US,08817
Lakewood,NJ,US,08701|Boston,MA,US,02108|Pittsburgh,PA,US,15222|Las Vegas,NV,US,89101|Boise,ID,US,83702
Shenzhen,,CN,518000|Guangzhou,,CN,510000|Yiwu,,CN,322000|Toronto,ON,CA,M5H 2N2|Vancouver,BC,CA,V6B 1A1|Leeds,,GB,LS1 4DY`
    .split(/[|\n]/)
    .map((line) => line.split(",") as [string, string, string, string]);

const FIRST =
  "Blue Harbor|Copper Lane|Daily Finds|Evergreen|Fair Oaks|Granite|High Plains|Juniper|Keystone|Lakeside|Maple Row|Northgate|Open Crate|Prairie|Quick Cart|Red Barn|Silver Fern|Two Rivers|Union Street|Valley".split(
    "|",
  );
const SECOND = "Goods|Supply|Trading|Outlet|Market|Direct|Wholesale|Mercantile".split("|");

export function createSellers(seed: string): readonly Seller[] {
  const dice = random(`${seed} sellers`);
  const names = dice.sample(
    FIRST.flatMap((first) => SECOND.map((second) => `${first} ${second}`)),
    FIRST.length * SECOND.length,
  );
  return names.map((name) => {
    const [city, region, country, postalCode] = dice.pick(PLACES);
    const years = dice.between(0.3, 12);
    return {
      id: `A${dice.text(13, "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789")}`,
      name,
      businessName: `${name} ${country === "US" ? dice.pick(["LLC", "Inc."]) : "Ltd."}`,
      city,
      region: region || null,
      country,
      postalCode,
      rating: Math.round(100 - dice.next() ** 3 * 28),
      ratingCount: Math.round(12 * 1.9 ** (years * dice.between(0.5, 1.2))) + dice.int(3, 80),
      since: Date.UTC(2024, 0, 1) - Math.round(years * 365) * DAY,
    };
  });
}
