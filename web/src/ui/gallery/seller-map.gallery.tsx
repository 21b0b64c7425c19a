/*
 * Feeds `SellerLocationMap` with made-up sellers, from thousands down to none. `createSellers`
 * turns counts for each place into one point per seller, and the examples pass those points as
 * `amazon`, some with a second list as `keepa`.
 */
import { SellerLocationMap } from "../seller-map/seller-location-map.tsx";
import type { SellerLocationPoint } from "../seller-map/seller-locations.ts";
import { Specimen } from "./specimen.tsx";

/** Creates the given number of sellers for each place, such as "DE" or "US TX". */
const createSellers = (places: Record<string, number>): SellerLocationPoint[] =>
  Object.entries(places).flatMap(([place, count]) => {
    // "US TX" gives country "US" and state "TX". "DE" has no space, so its state is undefined, and
    // "?" ends up as the country.
    const [country, state] = place.split(" ");
    return Array.from({ length: count }, () => ({ country, state }));
  });

/**
 * A bare "US" is a seller whose state isn't known. "CA" alone is Canada, while "US CA" is
 * California.
 */
const OFFERS = createSellers({
  "US TX": 9,
  "US CA": 14,
  "US FL": 6,
  "US NY": 5,
  "US NJ": 4,
  "US WA": 2,
  "US IL": 1,
  "US AK": 1,
  "US HI": 1,
  "US DC": 1,
  "US PR": 1,
  US: 2,
  CN: 5,
  CA: 2,
  "?": 3,
});
const PROFILES = createSellers({
  US: 31,
  CN: 22,
  HK: 4,
  DE: 3,
  GB: 3,
  JP: 2,
  CA: 1,
  AU: 1,
  BR: 1,
  ZA: 1,
  TO: 1,
});
/**
 * Counts vary from 1 to 12 without being random, so the map looks the same each time: AR gets 1,
 * AT gets 1 + 7 = 8 and BE gets 1 + 14 % 12 = 3.
 */
const EVERYWHERE = createSellers(
  Object.fromEntries(
    "AR AT BE CH CL CO CZ DK EG ES FI FR GR HU ID IE IL IN IT KE KR MA MX MY NG NL NO NZ PE PH PL PT RO RU SA SE SG TH TR TW UA VN"
      .split(" ")
      .map((code, index) => [code, 1 + ((index * 7) % 12)]),
  ),
);

const Demo = () => (
  <>
    <Specimen name="Live offers">
      <div className="w-full">
        <SellerLocationMap amazon={OFFERS} />
      </div>
    </Specimen>
    <Specimen name="With seller profiles, compact">
      <div className="w-full">
        <SellerLocationMap
          compact
          amazon={createSellers({ CN: 12, DE: 4, US: 3, "?": 1 })}
          keepa={PROFILES}
        />
      </div>
    </Specimen>
    <Specimen name="Many sellers">
      <div className="w-full">
        <SellerLocationMap amazon={[...EVERYWHERE, ...createSellers({ CN: 12_000 })]} keepa={EVERYWHERE} />
      </div>
    </Specimen>
    <Specimen name="One seller">
      <div className="w-full">
        <SellerLocationMap amazon={createSellers({ DE: 1 })} />
      </div>
    </Specimen>
    <Specimen name="Without locations">
      <div className="w-full">
        <SellerLocationMap amazon={createSellers({ "?": 2 })} />
      </div>
    </Specimen>
    <Specimen name="Without sellers">
      <SellerLocationMap amazon={[]} />
    </Specimen>
  </>
);

/**
 * 140 is below 200, where the sections of features start.
 */
export default { title: "Seller map", order: 140, Demo };
