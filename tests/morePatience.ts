/** Before the steps are loaded: a machine that is busy for minutes makes no round break off, but a screen that hangs does. */
process.env.PATIENCE ??= '180000'
