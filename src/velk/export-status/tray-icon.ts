/** The application's mark as a PNG of 36 by 36 pixels, black with alpha: the system tints it. */
export const TRAY_ICON: Uint8Array = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAACQAAAAkCAYAAADhAJiYAAADIUlEQVR4AcyYS8gOURzGX9fcVoiSckvZkFuKWFDkkltshJSd" +
    "FQuRspGVpEjsKIqVa25FCIUNKRZIxIZCWSgi8nvmM2/zznf+Z/5n5lt8X88zZ+Z/Oed5z5zbfH1bveyvJwRN4DdtgNvhXNgI" +
    "TQSNo+U78C08Cw/Dh/AL3Axroa6gFbT2Ei6EZYzAcBqeg8moI2gxrVyEg2AM63Behf2hG6mCJOYatQ+AHqgnLxHoFpUiKFUM" +
    "OjIkifIKqismU8TFLcojqKkY9GRwiaoStIyqbsLYmPmI/zw8Ap/AGCTqQiwgJkjJ1yPJB/FNgmPgergDzoZDoGbYB8oQVmK8" +
    "DIOwBOk1aWqHkp5jnAF3QS2KFB34wZN6YQrlIfgHlrEKQ3BJCAmSGGtq61fPobJnsAoStpOgPTAEvYFuS0JZ0FIyY2NmE/6f" +
    "MAV6tY+NBInqWNGLgkaRdAZa0KB9YDkr7Nrbfhkxq7Hr9VO0WkVBR7EMhxaOWQ6H/Q0xt6GFfTgmwrYgCVsrg0ENzNAANsKD" +
    "5ldBa5dR+6JeX1vQNOyxteY1fomiqA2dDmLJM+VUz6j8q0uEAyM+rytvy4rvI0ce9IKH39CCFsChltNp19oVC30qZy5IPXRC" +
    "hginR3weVyz/OxVkMzwXxHNLC5iOn7oPcVvI6LSpd7StWOG7cXyF7UGt+29cNkIL8mkVt/wx+ymc2RihLOMKhuMwQ7GHZNAq" +
    "vYQbazydxDcYpkA9P9VIuIVdGzFFF8qCZFWQ1oSQqLEEaLUeT1kF1b2XoP0whGA7SnIH/w+cRakdfw2lhdE47kGJ6UdZRlCM" +
    "gixB8ilJ+4zuyxyGQceTz5T3oWboAUqdErSIfuJ+PgxBY8YcFjFBquwGFzMZ30i4AG6F2iCXU06GFvQjO8ZMObBKkOJViTWm" +
    "5PfSVY9HkBp0VaZAg+58ryC1465UwQUm5aUIUhtJlZOQGt+xUpPvghrR2anqKKuDfmxCBBtL7aG8Ek1vfVXczQ2FUnvSFp6j" +
    "swl/EHUFqbL3XBZBHT31XaYvjHk8aynQv2O4TUcTQXlr77jRl6u+wR5x3wj/AAAA//+XFEzGAAAABklEQVQDACGniEmOgQOn" +
    "AAAAAElFTkSuQmCC",
  "base64",
);
