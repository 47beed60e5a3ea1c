import { availableParallelism } from "node:os";

/** What one account, sender or file may cost everybody else. Each such limit stands here, with its reason. */
export const LIMITS = {
  /** Of a request's JSON, which is held in memory and read in one go while everybody waits. */
  jsonBytes: 1024 * 1024,
  /** The same from somebody who isn't signed in. A sign-in takes some hundred bytes. */
  openJsonBytes: 16 * 1024,
  /** Lists within lists. Pages send a dozen; a megabyte of them keeps everybody waiting for a tenth of a second. */
  jsonDepth: 100,
  /** Values in a request. Each takes a millionth of a second and some hundred bytes until it is stored. */
  jsonParts: 25_000,
  /** JSON that one person may have on its way here at once: what comes slowly is in memory for long. */
  jsonArriving: 8,
  /** Answers of which one person hasn't taken the end. Whoever asks and doesn't read leaves them in memory. */
  unreadBytes: 64 * 2 ** 20,

  /**
   * Requests where others reach the service. A page asks for some hundreds when it opens. What goes beyond waits, and is
   * refused once that takes longer than anybody would. JSON counts by its length and by what is in it, too, and so
   * do answers.
   */
  requests: {
    ofPerson: { atOnce: 1000, aSecond: 100 },
    /** Whole schools and offices share a sender. */
    ofSender: { atOnce: 10_000, aSecond: 1000 },
    /** Files of the pages themselves. Whoever opens the editor for the first time gets a thousand. */
    ofPages: { atOnce: 50_000, aSecond: 400 },
    jsonBytes: 16 * 1024,
    jsonParts: 250,
    answer: 100,
    longestWaitMs: 20_000,
  },

  /**
   * What the database does at the same time. People take turns: else everybody's lists would wait behind all that one
   * of them asks for.
   */
  statements: { embedded: { atOnce: 1 }, server: { atOnce: 10, forOne: 5 } },
  /**
   * Milliseconds for which one person or sender may keep the embedded database busy where others reach the service.
   * Opening a page takes some hundred of them, and each of its requests has one statement waiting at most.
   */
  databaseMs: { atOnce: 3000, aSecond: 150, inOneGo: 5, waiting: 1000 },

  /**
   * Work that goes on in processes of its own, by how long it may keep a processor busy, and how long it may take on a
   * machine that has much to do. One account never has all places.
   */
  aside: {
    /** A photo of the largest cameras takes seconds on a busy machine; drawings can be made to take for ever. */
    file: { busySeconds: 30, seconds: 3 * 60, atOnce: 4 },
    /** Films keep several processors busy, and others want to work on this machine, too. */
    making: { busySeconds: 10 * 60, seconds: 15 * 60, atOnce: 2 },
    /** The longest film that may be uploaded, with the finest pictures that phones take, on a machine that has much to do. */
    copying: { busySeconds: 60, seconds: 60 * 60, atOnce: 2 },
  },
  /**
   * How far it steps back for others: a little at once, and much when it has kept a processor busy for these seconds.
   * Whoever waits for something short gets it on a busy machine, too.
   */
  asideNiceness: { first: 5, later: 15, afterSeconds: 10 },
  /** Of each work that could keep all processors busy: one stays free, and on most machines half of them. */
  asideThreads: Math.max(1, Math.min(2, availableParallelism() - 1)),
  /** What opens the largest picture that is let in, upright and in another size. */
  asideMegabytes: 2048,
  /** A wall of pictures asks for some dozens at once; nobody looks at more. */
  asideWaiting: 200,

  /**
   * Passwords take 32 MB and a quarter of a second each, on the four threads on which files are read as well. Whoever
   * tries many from one place leaves the other one free.
   */
  passwords: { atOnce: 2, forOne: 1 },
  /** Of one kind from one sender for one address, in a quarter of an hour: nobody mistypes more often. */
  attemptsForAddress: 10,
  /** The same for all addresses together. Whole schools and offices share a sender. */
  attemptsOfSender: 300,
  /** Wrong passwords for one account in an hour, from whomever. */
  guesses: 100,
  /** Mailed links for one purpose in an hour; so many still work. */
  mailedLinks: 5,
  /**
   * Mails with a person's own words to strangers, in a day. There may be as many more for each one who has joined the
   * team: they show that it is one.
   */
  invitations: 20,

  /** Media that one document names; further names are left out. No project has so many. */
  documentKeys: 50_000,
  /** How much of a document's text is read in this process. Most are shorter, and another one takes a while to start. */
  documentHereBytes: 4 * 2 ** 20,

  /**
   * Documents that somebody begins with, in packed bytes: each is unpacked and packed anew, which takes some tenths of a
   * second a megabyte. The first one may be of any length.
   */
  begun: { atOnce: 8 * 2 ** 20, aSecond: 256 * 1024 },

  /** Times that one person can put another one on boards, in a day: each of them is told with the first one's words. */
  boardInvitations: 20,

  /** Times that somebody's likes, and their saves, are told to one person in a day. */
  pictureNotices: 20,

  /** Waiting for a maker elsewhere costs next to nothing here, but whoever pays for it has a limit there. */
  madeElsewhere: { atOnce: 8, forOne: 4 },
  /** Of a sound that is written down: an hour of talk, as pages send it. */
  listenBytes: 100 * 2 ** 20,
  /** Each such sound is in memory while somebody listens to it. */
  listening: { atOnce: 4, forOne: 2, waiting: 20 },

  /**
   * What one person or one team can have. Pages get all of these in one list, which is made in one go while
   * everybody waits: a tenth of a second for some thousand of them.
   */
  projects: 20_000,
  libraryFolders: 10_000,

  /** Of a picture that is given along for a generation. It is in memory while it is read. */
  referenceBytes: 64 * 2 ** 20,
  /** Generations that one person has waiting; a page that asks for more has lost count. */
  generationsWaiting: 200,

  /**
   * What the pages of one person may send to rooms, in bytes. What goes beyond is read later, so a large project gets
   * through all the same. The shortest frame takes as long as some thousand bytes; each value in it, and each page that
   * gets it, some more. What is written down counts twice.
   */
  room: { atOnce: 16 * 2 ** 20, aSecond: 6 * 2 ** 20, frame: 4 * 1024, part: 4, hearer: 512, written: 2 },
  /** Values in a frame. Those of the longest text that pages send are fewer. */
  frameParts: 500_000,
  /** Open rooms of one person, */
  rooms: 100,
  /** and their pages in one of them: each gets all that is said in the others. */
  pagesInRoom: 10,
  /**
   * What one person's pages haven't taken yet, in bytes, of which each frame takes some hundred itself. A reader that lags
   * so far behind comes back sooner than it catches up.
   */
  roomWaiting: { bytes: 128 * 2 ** 20, frame: 1024 },
  /** Times that one person may ask in a room what was done there since. */
  catchUps: { atOnce: 12, aSecond: 0.25 },
} as const;
