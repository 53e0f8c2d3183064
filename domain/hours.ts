/** Who writes "6:00 PM", and who "18:00". */

import { homeZone } from './home-zone.ts';

const partsWithLongDays = ['Africa', 'Arctic', 'Asia', 'Atlantic', 'Europe', 'Indian'];

// Zones whose countries write times unlike most others in their part of the world.
const unlikeTheirPart = (
  'Accra Addis_Ababa Algiers Asmara Asmera Banjul Blantyre Cairo Djibouti El_Aaiun Freetown Juba Khartoum Lusaka Maseru Mbabane ' +
  'Mogadishu Monrovia Ndjamena Nouakchott Tripoli Tunis Windhoek ' +
  'Aden Amman Baghdad Bahrain Beirut Brunei Calcutta Damascus Dhaka Dubai Famagusta Gaza Hebron Hong_Kong Karachi Kolkata Kuala_Lumpur ' +
  'Kuching Kuwait Macau Manila Muscat Nicosia Phnom_Penh Pyongyang Qatar Riyadh Seoul Singapore Taipei Thimphu ' +
  'Athens Tirane Bermuda Cocos Maldives ' +
  'Anguilla Araguaina Aruba Bahia Belem Belize Boa_Vista Campo_Grande Cayenne Cuiaba Danmarkshavn Eirunepe Fortaleza Godthab Guadeloupe ' +
  'Lower_Princes Maceio Manaus Marigot Martinique Miquelon Montserrat Noronha Nuuk Paramaribo Porto_Velho Recife Rio_Branco Santarem ' +
  'Sao_Paulo Scoresbysund St_Barthelemy Thule ' +
  'Gambier Marquesas Nauru Niue Norfolk Noumea Pitcairn Rarotonga Tahiti Wallis'
).split(' ');

/** Whether times on the clocks of a zone are written "18:00". */
export function has24Hours(zone?: string): boolean {
  const [part, place] = homeZone(zone).split('/') as [string, string?];
  return !!place && partsWithLongDays.includes(part) !== unlikeTheirPart.includes(place);
}
