// Builds the name from the login location alone: "OPD" gives "post OPD".
Zanvik.Common.Offline.dbNameCondition.get = (_userName, loginLocation) => `post ${loginLocation}`
