/** Words that people take most often, alone or with a beginning or an ending. */
const WORDS = new Set(
  `aaron abc abcd abcde access account action adidas admin administrator adrian airplane alabama alejandra alejandro
  alexander alexandra alexis alison amanda america american anaconda andrea andrew angel angela angelica angelina angels
  animal anthony apollo apple apples april arsenal asd asdf asdfg asdfgh ashley asshole assassin august aurora austin
  australia awesome babygirl babyboy badboy bailey banana barbara barcelona baseball basketball batman beatles beautiful
  beauty benjamin bigdaddy bigdog billy birthday biteme blackie blessed blink182 bluebird blueeyes bonjour booboo
  boomer boston bradley brandon brandy brazil breanna brittany broncos brooklyn brother bubbles buddy bulldog bullshit
  business buster butterfly california camaro cameron canada cancer candy captain carlos carolina caroline
  casper catherine champion changeme charles charlie charlotte cheese chelsea cherry chester chevrolet chicago chicken
  chocolate chris christian christina christine christmas christopher claudia cocacola coffee college colorado computer
  consumer cookie cookies cooper corvette cowboy cowboys creative cristina crystal daddy dakota dallas daniel daniela
  danielle darkness darkside david december default delicious denise destiny devil diablo diamond diamonds discovery
  dolphin dolphins dominic donald dragon dragons dreamer dreams eagle eagles easter einstein elephant elizabeth emily
  eminem england enjoy enterprise erica everton explorer facebook family fantasy favorite february fender ferrari fireball
  firebird fishing florida flower flowers football forever formula1 france francis francisco frankie freddy freedom
  friend friends friendship fuckoff fuckyou fuckme gabriel gabriela galaxy gandalf gangster garfield gateway george germany
  ginger giovanni gladiator goddess godzilla golden goldfish goodluck google gorgeous grandma greenday guest guitar hammer
  hannah happiness happy hardcore harley harrypotter heather heaven hello hellokitty helpme hockey holiday homer honda
  hotmail hottie houston hunter iceman icecream idontknow iloveme iloveu iloveyou iloveyou2 india infinity instagram
  internet ireland isabel isabella ironman jackass jackson jacob jaguar jamaica james january jasmine jasper jeffrey
  jennifer jeremy jessica jesus jesuschrist johncena johnny johnson jonathan jordan joseph joshua juliana july june junior
  justin justinbieber katherine kathleen katie kawasaki kevin killer king kingdom kingkong kitten kitty knight kristen
  lakers lauren leonardo letmein liberty lifeisgood lightning little liverpool login london loser lovely loveme lover
  loverboy lovers loveyou lucky macbook madison maggie magic makaveli manchester manager marina marine marines mario
  marlboro marshall martin martina master matrix matthew maverick maxwell melanie melissa mercedes merlin metallica mexico
  michael michelle mickey microsoft midnight miguel minecraft miranda mohammed mommy monday money monica monkey monster
  montana morgan mother motorola mountain movie muffin mustang myspace naruto natalie natasha nathan newyork
  nicholas nicole nintendo nirvana nissan nothing november october oliver olivia opensesame orange pacific packers
  panther paradise paramore paris parker pass passion passport password passwort patches patricia patrick peaches peanut
  pepper personal philip phoenix photoshop picture pictures piglet pineapple pirates platinum playboy player please pokemon
  popcorn porsche portugal power precious predator preston pretty princesa princess private professional pumpkin purple
  qaz qazwsx qwe qwer qwert qwerty qwertz azerty rachel raiders rainbow ranger rangers raymond rebecca redskins
  remember richard ricardo robert rocket rockstar rockyou ronaldo root rosebud runescape russia sabrina samantha sammy
  samsung samuel santiago saturday savannah scarface school scooter scorpion scorpio scotland sebastian secret security
  september serenity service shadow shannon sharon sheffield shorty shopping silver simpsons skater skippy slayer slipknot
  smokey snickers snoopy snowball snowboard snowman soccer softball something sophie spartan special spencer spiderman
  spongebob spring squirrel stanley star starlight stars starwars steelers stella stephanie stephen steven strawberry student
  stupid success suckit summer sunflower sunny sunshine superman supernova superstar support suzuki sweetheart sweetie
  sweetpea swordfish sydney system tamara taurus taylor teacher telephone tennis teresa test tester testing theman thebest
  thomas thunder tiffany tiger tigers tigger timothy tinkerbell tinker titanic together tomorrow topsecret toyota travis
  trinity trouble trustme trustno1 tuesday turtle tweety twilight twitter undertaker unicorn united universe user valentina
  valentine valentino valeria vampire vanessa velk veronica victor victoria victory video vincent violet viper virginia
  volcano volleyball warcraft warrior warriors wednesday welcome whatever whocares wildcats william williams willow windows
  winner winston winter wizard woaini wolverine wonderful wrestling xavier yamaha yankees yellow yolanda yourmom zachary zxc zxcv
  zxcvb zxcvbn 1314520 5201314`.split(/\s+/),
);

/**
 * Both patterns describe what people hang on a word. BEGINNING cuts up to six digits before
 * another character, or one or two letters before a digit: "kx7vq2mt" becomes "7vq2mt", while
 * seven leading digits stay. ENDING consists of optional parts and so matches every text, if need
 * be with nothing at its end. As it isn't tied to the front, the leftmost match wins, which is the
 * longest ending: in "sunshine2024!" it starts at index 8 and not at the "!".
 */
const BEGINNING = /^(?:\d{1,6}(?=\D)|[a-z]{1,2}(?=\d))/;
const ENDING =
  /(?:[0-9]|0[017]|007|1[0-3]|2[1-3]|69|77|88|99|10[01]|111|1234?5?6?7?8?9?|1314|321|520|666|777|(?<=\d)[a-z]|19[6-9]\d|20[0-2]\d|abc|qwe)?[!.?*#@$]?$/;

/** Rows and zigzags on keyboards, and what children count. */
const RUNS = [
  "012345678901234567890",
  "abcdefghijklmnopqrstuvwxyz",
  "qwertyuiop[]",
  "qwertzuiop",
  "azertyuiop",
  "asdfghjkl;'",
  "zxcvbnm,./",
  "qwertyuiopasdfghjklzxcvbnm",
  "1qaz2wsx3edc4rfv5tgb6yhn7ujm8ik,9ol.0p;/",
  "qazwsxedcrfvtgbyhnujmikolp",
  "1q2w3e4r5t6y7u8i9o0p",
  "q1w2e3r4t5y6u7i8o9p0",
  "zaq12wsxcde34rfv",
  "zaq1xsw2cde3vfr4",
  "a1b2c3d4e5f6g7h8",
  "1a2b3c4d5e6f7g8h",
  "147258369",
  "789456123",
  "135792468",
  "1234qwerasdfzxcv",
  "qwer1234",
  "abcd1234",
  "123qweasdzxc",
  "1qazxsw23edcvfr4",
  "12qwaszx",
  "123654789",
  "123321123321",
  "!@#$%^&*()",
].flatMap((run) => [run, [...run].reverse().join("")]);

/**
 * Signs that are read as letters. The keys must be the same characters as in the pattern that
 * isKnown uses: a sign there without an entry here would put the text "undefined" into the word.
 * Each sign has one reading, so "1" is an i and never an l.
 */
const SIGNS: Record<string, string> = {
  "@": "a",
  "4": "a",
  "3": "e",
  "1": "i",
  "!": "i",
  "0": "o",
  $: "s",
  "5": "s",
};

/**
 * The plain lookup comes first because some words contain digits themselves: "trustno1" would be
 * read as "trustnoi" and not be found. Then all signs are replaced together, so "p@ssw0rd" gives
 * "password". The last step also finds a piece from the middle of a run, such as "wert". It needs
 * four characters, because an empty remainder is part of every string, and a short one like "def"
 * is soon part of some run.
 */
const isKnown = (text: string) =>
  WORDS.has(text) ||
  WORDS.has(text.replace(/[@431!0$5]/g, (sign) => SIGNS[sign]!)) ||
  (text.length > 3 && RUNS.some((run) => run.includes(text)));

/** Whether a password is among the few thousand that are tried first. */
export function isCommonPassword(password: string): boolean {
  // Words and runs are kept in lower case, so the password has to be as well. The first pattern
  // allows one more character after the repetitions and so catches "passpass1"; the second wants
  // every character at least doubled; the third takes any eight digits, date or not, and so
  // answers for "12345678" before the runs are asked.
  const text = password.toLowerCase();
  // "abcabcabc", "11223344", a birthday
  if (/^(.{1,6}?)\1+.?$/.test(text) || /^(?:(.)\1+)+$/.test(text) || /^\d{8}$/.test(text)) return true;
  // One known candidate of three is enough: the whole text, the text without its ending, and the
  // text without its beginning. Each cut is made on the whole text, so the two are not combined.
  // As a whole, "p@ssw0rd!" reads "passwordi" and is unknown; without the "!" it reads "password".
  // The exec can't return null, since ENDING matches at least the empty end, and where there is
  // nothing to cut the same text is simply looked up again.
  return [text, text.slice(0, ENDING.exec(text)!.index), text.replace(BEGINNING, "")].some(isKnown);
}
