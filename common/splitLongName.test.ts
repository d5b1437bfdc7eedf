/*
 * Checks where long names are cut, in several scripts, and which names stay whole.
 */
import { expect, test } from 'vitest';
import { splitLongName } from './splitLongName.ts';

// The first name that is cut has 22 letters, more than the 20 that fit. Its last 14 stay together,
// so the cut comes behind the eighth letter, after `fk_room_`.
test.each([
  ['a name that is short enough stays whole', 'fk_orders_customers_', undefined],
  ['the last letters stay together', 'fk_room_types_to_rooms', ['fk_room_', 'types_to_rooms']],
  ['an emoji is never halved', `fk_${'a'.repeat(8)}👩‍🚀${'b'.repeat(13)}`, ['fk_aaaaaaaa👩‍🚀', 'b'.repeat(13)]],
  ['letters of double width count twice', '年間売上高集計表の顧客別', ['年間売上高', '集計表の顧客別']],
  ['ten of them fit', '年間売上高集計表の顧', undefined],
  ['Hebrew is cut like Latin', 'הזמנות_של_לקוחות_קבועים', ['הזמנות_של', '_לקוחות_קבועים']],
  [
    'Arabic is cut between words, since its letters are joined',
    'سجل_المدفوعات_الشهرية_للعملاء',
    ['سجل_المدفوعات_الشهرية_', 'للعملاء'],
  ],
  ['what runs both ways stays in one part', 'orders_הזמנות_של_לקוחות', ['orders_הזמנות_של_לקוחות', '']],
])('%s', (_, name, parts) => expect(splitLongName(name)).toEqual(parts));
