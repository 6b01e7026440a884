import type { UserData } from '../../../shell/store/shared/records';

/** Places of the city choice by province, as the weather lookup wants them: districts of the municipalities, else cities and prefectures. */
const PLACES: Readonly<Record<string, string>> = {
  北京市: '东城、西城、朝阳、海淀、丰台、石景山、通州、大兴、顺义、昌平、房山、门头沟、平谷、怀柔、密云、延庆',
  上海市: '黄浦、徐汇、长宁、静安、普陀、虹口、杨浦、浦东、闵行、宝山、嘉定、金山、松江、青浦、奉贤、崇明',
  天津市: '和平、河东、河西、南开、河北、红桥、东丽、西青、津南、北辰、武清、宝坻、滨海、宁河、静海、蓟州',
  重庆市: '渝中、江北、南岸、沙坪坝、九龙坡、大渡口、北碚、渝北、巴南、万州、涪陵、黔江、长寿、江津、合川、永川',
  河北省: '石家庄、唐山、秦皇岛、邯郸、邢台、保定、张家口、承德、沧州、廊坊、衡水',
  山西省: '太原、大同、阳泉、长治、晋城、朔州、晋中、运城、忻州、临汾、吕梁',
  内蒙古: '呼和浩特、包头、乌海、赤峰、通辽、鄂尔多斯、呼伦贝尔、巴彦淖尔、乌兰察布',
  辽宁省: '沈阳、大连、鞍山、抚顺、本溪、丹东、锦州、营口、阜新、辽阳、盘锦、铁岭、朝阳、葫芦岛',
  吉林省: '长春、吉林、四平、辽源、通化、白山、松原、白城、延边',
  黑龙江省: '哈尔滨、齐齐哈尔、鸡西、鹤岗、双鸭山、大庆、伊春、佳木斯、七台河、牡丹江、黑河、绥化',
  江苏省: '南京、无锡、徐州、常州、苏州、南通、连云港、淮安、盐城、扬州、镇江、泰州、宿迁',
  浙江省: '杭州、宁波、温州、嘉兴、湖州、绍兴、金华、衢州、舟山、台州、丽水',
  安徽省: '合肥、芜湖、蚌埠、淮南、马鞍山、淮北、铜陵、安庆、黄山、滁州、阜阳、宿州、六安、亳州、池州、宣城',
  福建省: '福州、厦门、莆田、三明、泉州、漳州、南平、龙岩、宁德',
  江西省: '南昌、景德镇、萍乡、九江、新余、鹰潭、赣州、吉安、宜春、抚州、上饶',
  山东省: '济南、青岛、淄博、枣庄、东营、烟台、潍坊、济宁、泰安、威海、日照、临沂、德州、聊城、滨州、菏泽',
  河南省: '郑州、开封、洛阳、平顶山、安阳、鹤壁、新乡、焦作、濮阳、许昌、漯河、三门峡、南阳、商丘、信阳、周口、驻马店',
  湖北省: '武汉、黄石、十堰、宜昌、襄阳、鄂州、荆门、孝感、荆州、黄冈、咸宁、随州、恩施',
  湖南省: '长沙、株洲、湘潭、衡阳、邵阳、岳阳、常德、张家界、益阳、郴州、永州、怀化、娄底、湘西',
  广东省:
    '广州、韶关、深圳、珠海、汕头、佛山、江门、湛江、茂名、肇庆、惠州、梅州、汕尾、河源、阳江、清远、东莞、中山、潮州、揭阳、云浮',
  广西: '南宁、柳州、桂林、梧州、北海、防城港、钦州、贵港、玉林、百色、贺州、河池、来宾、崇左',
  海南省: '海口、三亚、三沙、儋州',
  四川省:
    '成都、自贡、攀枝花、泸州、德阳、绵阳、广元、遂宁、内江、乐山、南充、眉山、宜宾、广安、达州、雅安、巴中、资阳',
  贵州省: '贵阳、六盘水、遵义、安顺、毕节、铜仁、黔西南、黔东南、黔南',
  云南省: '昆明、曲靖、玉溪、保山、昭通、丽江、普洱、临沧、楚雄、红河、文山、西双版纳、大理、德宏、怒江、迪庆',
  西藏: '拉萨、日喀则、昌都、林芝、山南、那曲、阿里',
  陕西省: '西安、铜川、宝鸡、咸阳、渭南、延安、汉中、榆林、安康、商洛',
  甘肃省: '兰州、嘉峪关、金昌、白银、天水、武威、张掖、平凉、酒泉、庆阳、定西、陇南、临夏、甘南',
  青海省: '西宁、海东、海北、黄南、海南、果洛、玉树、海西',
  宁夏: '银川、石嘴山、吴忠、固原、中卫',
  新疆: '乌鲁木齐、克拉玛依、吐鲁番、哈密、昌吉、博尔塔拉、巴音郭楞、阿克苏、克孜勒苏、喀什、和田、伊犁、塔城、阿勒泰',
  香港: '香港岛、九龙、新界',
  澳门: '澳门半岛、氹仔、路环',
  台湾省: '台北、高雄、台中、台南、基隆、新竹、嘉义、桃园、新北',
};
export const CHINA_CITIES: Readonly<Record<string, readonly string[]>> = Object.fromEntries(
  Object.entries(PLACES).map(([province, places]) => [province, places.split('、')]),
);

export const MUNICIPALITIES = ['北京市', '上海市', '天津市', '重庆市'];

/** The municipalities, then the provinces as a Chinese dictionary orders them. */
export function provincesInOrder(): string[] {
  const others = Object.keys(PLACES).filter((province) => !MUNICIPALITIES.includes(province));
  return [...MUNICIPALITIES, ...others.sort(new Intl.Collator('zh-CN').compare)];
}

/** The bare name that the weather is looked up by. */
export const placeName = (province: string, place: string): string =>
  place || province.replace('市', '').replace('省', '').replace('自治区', '');

/** Finds the choice that a stored name came from. Some provinces share their short name with a place elsewhere. */
export function findPlace(name: string): { province: string; place: string } | null {
  if (!name) return null;
  const provinces = Object.keys(PLACES);
  const province = provinces.find((key) => key === name || placeName(key, '') === name);
  if (province) return { province, place: '' };
  const home = provinces.find((key) => CHINA_CITIES[key]!.includes(name));
  return home ? { province: home, place: name } : null;
}

/** The choice that a user's city came from: places share names, so the province is stored beside it. */
export function placeOfUser({ city = '', cityProvince }: Pick<UserData, 'city' | 'cityProvince'>): {
  province: string;
  place: string;
} | null {
  const province = cityProvince?.city === city ? cityProvince.province : '';
  const isPlace = placeName(province, '') !== city && CHINA_CITIES[province]?.includes(city);
  return isPlace ? { province, place: city } : findPlace(city);
}
