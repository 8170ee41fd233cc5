// One patient database for each login location, whoever logs in there.
Zanvik.Common.Offline.dbNameCondition.get = (_userName, loginLocation) => loginLocation
