/*
 * Tests the geocoders, the time zones and the calling codes, using the town lists from the app's
 * assets. The town geocoder is tried by itself first, then as the fallback behind a small local
 * HTTP server that can be told to fail. The last test takes the countries from the same lists, so
 * a new town there may call for a new calling code.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { callingCode } from '#domain/countries';
import { readPlaces } from '#domain/towns';
import { serviceGeocoder, townGeocoder } from './geocode.ts';
import { timeZoneAt } from './time-zone.ts';

const list = (file: string) => readPlaces(readFileSync(new URL(`../../assets/maps/${file}`, import.meta.url), 'utf8'));
/**
 * The files are read again at each search; the geocoder itself keeps only the labels from its
 * first one.
 */
const towns = townGeocoder(() => Promise.resolve([...list('cities.txt'), ...list('towns.txt')]));

test('people find towns as they type them', async () => {
  // Each typed word must begin a word of the label: "k" finds "Kingdom". "Bath" gets a point for
  // starting the label and another for being the whole name, which puts it ahead of larger towns
  // that only begin that way. The state shows only where a country has several towns of one name,
  // hence "Bristol, CT" but "Denver".
  for (const [typed, first] of [
    ['melb', 'Melbourne, Australia'],
    ['castlemaine', 'Castlemaine, Australia'],
    ['malmo', 'Malmö, Sweden'],
    ['York, united k', 'York, United Kingdom'],
    ['new york', 'New York City, United States'],
    ['Bath', 'Bath, United Kingdom'],
    ['bristol', 'Bristol, United Kingdom'],
    ['bristol united states', 'Bristol, CT, United States'],
    ['Bristol, TN', 'Bristol, TN, United States'],
    ['Bristol, Tennessee', 'Bristol, TN, United States'],
    ['Bristol, UK', 'Bristol, United Kingdom'],
    ['Denver, USA', 'Denver, United States'],
    ['Perth, Western Australia', 'Perth, Australia'],
    ['stoke on trent', 'Stoke-on-Trent, United Kingdom'],
    ['Galway', 'Galway, Ireland'],
  ] as const) {
    assert.equal((await towns.find(typed))[0]?.name, first, typed);
  }
  assert.deepEqual(await towns.find('  '), []);
  assert.deepEqual(await towns.find('qqq'), []);
});

test('a point has a town and a country, as far as they are near', async () => {
  const address = async (lat: number, lng: number) => {
    const found = await towns.addressAt({ lat, lng });
    return found && [found.streetAddress, found.city, found.country];
  };
  // The town is named within 30 km; up to 500 km only the country is, and beyond that there is no
  // address at all.
  assert.deepEqual(await address(-36.76, 144.28), [null, 'Bendigo', 'Australia']);
  assert.deepEqual(await address(-25.34, 131.03), [null, null, 'Australia']);
  assert.equal(await address(-50, -120), null);
});

test('a service knows streets, and the towns help out when it fails', async () => {
  let down = false;
  const server = createServer((request, response) => {
    // Read at each request, so the test can let the service fail midway.
    response.statusCode = down ? 500 : 200;
    const address = {
      house_number: '5',
      road: 'High Street',
      town: 'Bendigo',
      state: 'Victoria',
      postcode: '3550',
      country: 'Australien',
      country_code: 'au',
    };
    // A search answers with a list and a reverse lookup with one object. Coordinates come as text
    // and are expected back as numbers.
    response.end(
      JSON.stringify(request.url?.startsWith('/reverse?') ? { address } : [{ display_name: '5 High Street', lat: '-36.7', lon: '144.2' }]),
    );
  }).listen(0);
  const geocoder = serviceGeocoder(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, towns);
  try {
    assert.deepEqual(await geocoder.find('High Street'), [{ name: '5 High Street', lat: -36.7, lng: 144.2 }]);
    // The country is named from its code, not from the service's "Australien", and the town stands
    // in as the city.
    assert.deepEqual(await geocoder.addressAt({ lat: -36.7, lng: 144.2 }), {
      streetAddress: '5 High Street',
      city: 'Bendigo',
      state: 'Victoria',
      postcode: '3550',
      country: 'Australia',
    });
    // From here each answer is a 500, which makes the geocoder turn to the towns; these know no
    // street.
    down = true;
    assert.equal((await geocoder.find('bendigo'))[0]?.name, 'Bendigo, Australia');
    assert.equal((await geocoder.addressAt({ lat: -36.76, lng: 144.28 }))?.streetAddress, null);
  } finally {
    // Also after a failed check, as an open server would keep the process running.
    server.close();
  }
});

test('a point has a time zone', async () => {
  // The last point lies in the open ocean and has no zone.
  for (const [lat, lng, zone] of [
    [-37.81, 144.96, 'Australia/Melbourne'],
    [-43.53, 172.64, 'Pacific/Auckland'],
    [40.71, -74.01, 'America/New_York'],
    [0, -30, null],
  ] as const) {
    assert.equal(await timeZoneAt({ lat, lng }), zone);
  }
});

test('wherever a business is, its phone numbers get a calling code', async () => {
  const countries = new Set<string>();
  const names = new Intl.DisplayNames('en', { type: 'region' });
  for (const { country } of [...list('cities.txt'), ...list('towns.txt')]) countries.add(names.of(country)!);
  // Compared with an empty list, so that a failure names the countries without a code.
  assert.deepEqual(
    [...countries].filter((country) => !callingCode(country)),
    [],
  );
  assert.deepEqual(['United Kingdom', 'New Zealand', 'Atlantis', null].map(callingCode), ['44', '64', undefined, undefined]);
});
