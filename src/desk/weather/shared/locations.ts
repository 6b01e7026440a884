import { errorMessage, isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { holdsChinese, trimmed } from '../../../base/data/shared/text';
import { CHINA_CITIES, MUNICIPALITIES } from './cities';
import { type Fetch, SERVICES, within } from './services';

export interface Location {
  latitude: number;
  longitude: number;
  city: string;
}

/** A place as the user chose it; "": none. Places share names, so the province counts. */
export interface ChosenPlace {
  city: string;
  province: string;
}

const GEOCODING_MS = 8000;
const ADDRESS_MS = 5000;
const BY_ADDRESS = '__ip_geo__';
/** Of a place by address that has no Chinese name. */
const NAMELESS = '当前位置';
/** In degrees, some 100 km: of places with the same name, only one is the near one. */
const NEAR = 1;

const coordinate = (value: unknown, most: number): number | null => {
  const number = value === null || value === '' ? Number.NaN : Number(value);
  return Math.abs(number) <= most ? number : null;
};

const homeOf = (province: string): string => province.replace(/[省市]$/, '');
const lies = ({ admin1 }: JsonRecord, home: string): boolean => trimmed(admin1).startsWith(home);
const HOMES = Object.keys(CHINA_CITIES).map(homeOf);

/** Said to be in one of the provinces, or abroad: not in the wanted one, when that isn't named. */
const isFar = (hit: JsonRecord): boolean =>
  HOMES.some((home) => lies(hit, home)) || !['', 'CN', 'HK', 'MO', 'TW'].includes(trimmed(hit.country_code));

/** null: the answer names no place on earth. */
function normalizeGeo(answer: unknown, fallbackCity = ''): Location | null {
  const { latitude, lat, longitude, lon, lng, city, cityName } = recordOf(answer);
  const north = coordinate(latitude ?? lat, 90);
  const east = coordinate(longitude ?? lon ?? lng, 180);
  if (north === null || east === null) return null;
  return { latitude: north, longitude: east, city: trimmed(city) || trimmed(cityName) || fallbackCity };
}

/** Finds places, and remembers them for as long as it lives. */
export class Locations {
  private readonly known = new Map<string, Location>();

  constructor(private readonly fetch: Fetch) {}

  /** Never fails; null without any answer, until the next time. */
  async resolveGeo(place: ChosenPlace): Promise<Location | null> {
    return (
      (place.city && (await this.remembered(`${place.province} ${place.city}`, () => this.geocode(place)))) ||
      (await this.remembered(BY_ADDRESS, () => this.byAddress()))
    );
  }

  private async remembered(key: string, find: () => Promise<Location | null>): Promise<Location | null> {
    const location = this.known.get(key) ?? (await find());
    if (location) this.known.set(key, location);
    return location;
  }

  private async geocode({ city, province }: ChosenPlace): Promise<Location | null> {
    const hits = await this.placesNamed(city);
    if (!hits) return null;
    const home = homeOf(province);
    const local = hits.find((hit) => lies(hit, home));
    // Some places aren't known by their short name, and many share theirs with a place elsewhere: the weather of their own
    // province or city is the nearer one.
    const isElsewhere = hits.every(isFar) || MUNICIPALITIES.includes(province);
    if (!local && home && city !== home && isElsewhere) return this.geocode({ city: home, province });
    const hit = local ?? hits.find((other) => !isFar(other));
    return normalizeGeo({ ...hit, city: hit?.name }, city);
  }

  /** null: nobody answers. */
  private async placesNamed(name: string): Promise<JsonRecord[] | null> {
    const query = `name=${encodeURIComponent(name)}&count=10&language=zh`;
    const answer = await this.getJson(`${SERVICES.geocoding}?${query}`, GEOCODING_MS);
    if (answer === null) return null;
    const { results } = recordOf(answer);
    return Array.isArray(results) ? results.filter(isRecord) : [];
  }

  private async byAddress(): Promise<Location | null> {
    for (const service of SERVICES.addressPlaces) {
      const answer = recordOf(await this.getJson(service, ADDRESS_MS));
      const location = answer.success === false ? null : normalizeGeo(answer);
      if (location) return { ...location, city: await this.chineseName(location) };
    }
    return null;
  }

  private async chineseName({ city, latitude, longitude }: Location): Promise<string> {
    if (!city || holdsChinese(city)) return city || NAMELESS;
    const places = ((await this.placesNamed(city)) ?? []).map((hit) => normalizeGeo({ ...hit, city: hit.name }));
    const isHere = (place: Location | null): boolean =>
      place !== null &&
      holdsChinese(place.city) &&
      Math.abs(place.latitude - latitude) < NEAR &&
      Math.abs(place.longitude - longitude) < NEAR;
    return places.find(isHere)?.city ?? NAMELESS;
  }

  /** null after any failure: the next service is asked. */
  private async getJson(url: string, timeoutMs: number): Promise<unknown> {
    try {
      return await within(timeoutMs, async (signal) => {
        const response = await this.fetch(url, { signal });
        return response.ok ? await response.json() : null;
      });
    } catch (error) {
      // Warnings would fill the application's log whenever there is no network.
      console.debug('[weather] 定位服务没有回答:', errorMessage(error));
      return null;
    }
  }
}
