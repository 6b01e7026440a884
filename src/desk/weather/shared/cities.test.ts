/*
 * Pins down how names are matched to places: stored names lead back to their province, the order
 * of provinces is fixed, and a stored province decides between cities of the same name.
 */
import { expect, test } from 'vitest';
import { findPlace, placeName, placeOfUser, provincesInOrder } from './cities';

test('a stored name finds back to its choice; a province wins over a place of the same name', () => {
  // Joined with a blank, a province without a place ends in one, while no match gives ''.
  const found = (name: string) => Object.values(findPlace(name) ?? {}).join(' ');
  expect(['石家庄', '河北', '吉林', '海南', '北京', '广西', '内蒙古', '江北', '纽约', ''].map(found)).toEqual([
    '河北省 石家庄',
    '河北省 ',
    '吉林省 ',
    '海南省 ',
    '北京市 ',
    '广西 ',
    '内蒙古 ',
    '重庆市 江北',
    '',
    '',
  ]);
});

test('municipalities first, then by pinyin', () => {
  expect(provincesInOrder().slice(0, 7)).toEqual(['北京市', '上海市', '天津市', '重庆市', '安徽省', '澳门', '福建省']);
  expect(['北京市', '河北省', '内蒙古'].map((province) => placeName(province, ''))).toEqual(['北京', '河北', '内蒙古']);
});

test('the province chosen with a city counts for that city alone', () => {
  // 杭州 differs from the city stored here, so 辽宁省 is ignored for it.
  const cityProvince = { city: '朝阳', province: '辽宁省' };
  const found = (city: string) => Object.values(placeOfUser({ city, cityProvince }) ?? {}).join(' ');
  expect(['朝阳', '杭州', '北京', ''].map(found)).toEqual(['辽宁省 朝阳', '浙江省 杭州', '北京市 ', '']);
  expect(placeOfUser({ city: '朝阳' })?.province).toBe('北京市');
});
