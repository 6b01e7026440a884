/** Signs for parts of characters, each before the character that looks the same. */
const PARTS =
  '⺁厂⺟母⺠民⺩王⺫目⺬示⺮竹⺱网⺶羊⺼肉⺽臼⻁虎⻃西⻄西⻅见⻆角⻉贝⻋车⻑長⻓长⻔门⻕阜⻗雨⻘青⻙韦⻚页⻛风⻜飞⻝食⻢马⻣骨⻤鬼⻥鱼⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀⻳龟';
const CHARACTERS = new Map(Array.from(PARTS.matchAll(/(.)(.)/gu), ([, part, character]) => [part!, character!]));

/**
 * The text of a printed page with the characters that people type. Where two look the same, browsers print either, and nobody
 * finds the word. Other signs, such as ①, are meant as they are.
 */
export const withUsualSigns = (text: string): string =>
  text.replace(/[\u2E80-\u2FDF\uF900-\uFAFF]/g, (sign) => CHARACTERS.get(sign) ?? sign.normalize('NFKC'));
