/** Family names: those that many share, and those that clerks of different offices spell in different ways. */

/** The commonest first. So many people share these that a middle name in common says little. */
export const COMMONEST = new Set(
  (
    "smith johnson williams brown jones miller davis garcia rodriguez wilson martinez anderson taylor thomas " +
    "hernandez moore martin jackson thompson white lopez lee gonzalez harris clark lewis robinson walker perez hall " +
    "young allen sanchez wright king scott green baker adams nelson hill ramirez campbell mitchell roberts carter " +
    "phillips evans turner torres parker collins edwards stewart flores morris nguyen murphy rivera cook rogers " +
    "morgan peterson cooper reed bailey bell gomez kelly howard ward cox diaz richardson wood watson brooks bennett " +
    "gray james reyes cruz hughes price myers long foster sanders ross morales powell sullivan russell ortiz jenkins " +
    "gutierrez perry butler barnes fisher"
  ).split(" "),
);

/** Ordinary names: two of them that look alike are two families, such as Hall and Hill or Martin and Morton. */
export const ORDINARY_FAMILIES = new Set(
  (
    "abbott acevedo acosta adams adkins aguilar aguirre alexander ali allen allison alvarado alvarez andersen " +
    "anderson andrade andrews anthony archer arellano arias armstrong arnold arroyo ashley atkins atkinson austin " +
    "avery avila ayala ayers bailey baird baker baldwin ball ballard banks barajas barber barker barnes barnett barr " +
    "barrera barrett barron barry bartlett barton bass bates bauer bautista baxter bean beard beasley beck becker " +
    "bell beltran bender benitez benjamin bennett benson bentley benton berg berger bernard berry best bird bishop " +
    "black blackburn blackwell blair blake blanchard blankenship blevins bolton bond bonilla booker boone booth bowen " +
    "bowers bowman boyd boyer boyle bradford bradley bradshaw brady branch brandt braun bray brennan brewer bridges " +
    "briggs bright brock brooks brown browning bruce bryan bryant buchanan buck buckley bullock burch burgess burke " +
    "burnett burns burton bush butler byrd cabrera cain calderon caldwell calhoun callahan camacho cameron campbell " +
    "campos cannon cantrell cantu cardenas carey carlson carney carpenter carr carrillo carroll carson carter case " +
    "casey castaneda castillo castro cervantes chambers chan chandler chaney chang chapman charles chase chavez chen " +
    "cherry choi christensen christian chung church cisneros clark clarke clay clayton clements cline cobb cochran " +
    "coffey cohen cole coleman collier collins colon combs compton conley conner conrad contreras conway cook cooke " +
    "cooley cooper copeland cordova cortez costa cowan cox craig crane crawford crosby cross cruz cuevas cummings " +
    "cunningham curry curtis dalton daniel daniels daugherty davenport david davidson davies davila davis dawson day " +
    "dean decker delacruz deleon delgado dennis diaz dickerson dickson dillon dixon dodson dominguez " +
    "donaldson donovan dorsey dougherty douglas downs doyle drake duarte dudley duffy duke duncan dunlap dunn duran " +
    "durham dyer eaton edwards elliott ellis ellison english erickson escobar esparza espinoza estes estrada " +
    "evans everett ewing farley farmer farrell faulkner ferguson fernandez ferrell fields figueroa finley fischer " +
    "fisher fitzgerald fitzpatrick fleming fletcher flores flowers floyd flynn foley forbes ford foster fowler fox " +
    "francis franco frank franklin frazier frederick freeman french frey friedman fritz frost fry frye fuentes fuller " +
    "gaines gallagher gallegos galloway galvan gamble garcia gardner garner garrett garrison garza gates gay gentry " +
    "george gibbs gibson gilbert giles gill gillespie gilmore glass glenn glover golden gomez gonzales gonzalez good " +
    "goodman goodwin gordon gould graham grant graves gray green greene greer gregory griffin griffith grimes gross " +
    "guerra guerrero gutierrez guzman haas hahn hale haley hall hamilton hammond hampton hancock haney hanna hansen " +
    "hanson hardin harding hardy harmon harper harrell harrington harris harrison hart hartman harvey hatfield " +
    "hawkins hayden hayes haynes hays heath hebert henderson hendricks hendrix henry hensley henson herman hernandez " +
    "herrera herring hess hester hickman hicks higgins hill hines hinton ho hobbs hodge hodges hoffman hogan holden " +
    "holder holland holloway holmes holt hood hooper hoover hopkins horn horne horton house houston howard howe " +
    "howell huang hubbard huber hudson huerta huff huffman hughes hull humphrey hunt hunter hurley hurst hutchinson " +
    "huynh ibarra ingram irwin jackson jacobs jacobson james jarvis jefferson jenkins jennings jensen " +
    "jimenez johns johnson johnston jones jordan joseph joyce juarez kaiser kane kaufman keith keller kelley kelly " +
    "kemp kennedy kent kerr key khan kidd kim king kirby kirk klein kline knapp knight knox koch kramer krause " +
    "krueger lam lamb lambert landry lane lang lara larsen larson lawrence lawson le leach leblanc lee leon leonard " +
    "lester levine levy lewis li lin lindsey little liu livingston lloyd logan long lopez love lowe lowery lozano " +
    "lucas lucero luna lutz lynch lynn lyons macdonald macias mack madden maddox mahoney maldonado malone mann " +
    "manning marks marquez marsh marshall martin martinez mason massey mata mathews mathis matthews maxwell may mayer " +
    "maynard mayo mays mcbride mccall mccann mccarthy mccarty mcclain mcclure mcconnell mccormick mccoy mccullough " +
    "mcdaniel mcdonald mcdowell mcfarland mcgee mcgrath mcguire mcintosh mcintyre mckay mckee mckenzie mckinney " +
    "mcknight mclaughlin mclean mcmahon mcmillan mcneil mcpherson meadows medina mejia melendez melton mendez " +
    "mendoza mercado mercer merritt meyer meyers meza michael middleton miles miller mills miranda mitchell " +
    "molina monroe montes montgomery montoya moody moon mooney moore mora morales moran moreno morgan morris morrison " +
    "morrow morse morton moses mosley moss moyer mueller mullen mullins munoz murillo murphy murray myers nash " +
    "navarro neal nelson newman newton nguyen nichols nicholson nielsen nixon noble nolan norman norris norton novak " +
    "nunez obrien ochoa oconnell oconnor odom odonnell oliver olsen olson oneal oneill orozco orr ortega ortiz osborn " +
    "osborne owen owens pace pacheco padilla page palmer park parker parks parrish parsons patel patrick patterson " +
    "patton paul payne pearson peck pena pennington perez perkins perry peters petersen peterson petty pham " +
    "phelps phillips pierce pineda pittman pitts pollard ponce poole pope porter potter potts powell powers pratt " +
    "preston price prince proctor pruitt pugh quinn ramirez ramos ramsey randall randolph rangel rasmussen ray " +
    "raymond reed reese reeves reid reilly reyes reynolds rhodes rice rich richard richards richardson richmond " +
    "riddle riggs riley rios ritter rivas rivera rivers roach robbins roberson roberts robertson robinson robles " +
    "rocha rodgers rodriguez rogers rojas rollins roman romero rosales rosario rose ross roth rowe rowland roy rubio " +
    "ruiz rush russell russo ryan salas salazar salinas sampson sanchez sanders sandoval sanford santana santiago " +
    "santos saunders savage sawyer schaefer schmidt schmitt schneider schroeder schultz schwartz scott sellers " +
    "serrano sexton shaffer shah shannon sharp shaw shea shelton shepard shepherd sheppard sherman shields short " +
    "silva simmons simon simpson sims singh singleton skinner sloan small smith snow snyder solis solomon sosa soto " +
    "sparks spears spence spencer stafford stanley stanton stark steele stein stephens stephenson stevens stevenson " +
    "stewart stokes stone stout strickland strong stuart suarez sullivan summers sutton swanson sweeney tanner tapia " +
    "tate taylor terrell terry thomas thompson thornton todd torres townsend tran travis trevino trujillo tucker " +
    "turner tyler underwood valdez valencia valentine valenzuela vance vang vargas vasquez vaughan vaughn vazquez " +
    "vega velasquez velazquez velez villa villanueva villarreal villegas vincent wade wagner walker wall wallace " +
    "waller walls walsh walter walters walton wang ward ware warner warren washington waters watkins watson watts " +
    "weaver webb weber webster weeks weiss welch wells werner west wheeler whitaker white whitehead whitney wiggins " +
    "wilcox wiley wilkerson wilkins wilkinson williams williamson willis wilson winters wise wolf wolfe wong wood " +
    "woodard woods woodward wright wu wyatt yang yates yoder york young yu zamora zavala zhang zimmerman zuniga"
  ).split(" "),
);

/** Each line holds one Chinese, Korean or Vietnamese family name as offices of different countries write it. */
export const ASIAN_FAMILIES = [
  "peng pang",
  "dai tai",
  "fan",
  "hao",
  "hou hau",
  "jiang kong",
  "lei lui",
  "long lung",
  "mei mui moy",
  "qi chi",
  "ren jen yam",
  "tao tow",
  "wen wan man",
  "xiong hsiung",
  "yao yiu",
  "zhan chim",
  "zhuang chuang",
  "dang",
  "dinh",
  "bui",
  "vo vu",
  "do",
  "dao",
  "mai",
  "cao",
  "cai tsai choi chua choy",
  "cao tsao",
  "chen chan chin tan chern",
  "deng teng",
  "fang fong",
  "feng fung",
  "gao kao ko",
  "guo kuo kwok quek kwek",
  "he ho",
  "hu woo wu",
  "huang wong hwang ng ooi hoang",
  "jiang chiang keung",
  "jin kim gim chin",
  "li lee lei rhee yi lie ly",
  "liang leung leong",
  "lin lam lim",
  "liu lau low liew luu",
  "lu loo luk",
  "luo lo law",
  "ma mah",
  "pan poon phan",
  "qian chien",
  "qiu chiu yau khoo",
  "shen sum",
  "song soong sung",
  "sun suen",
  "wang wong ong heng vuong",
  "wei ngai",
  "wu ng goh woo ngo",
  "xiao hsiao siu siew",
  "xie hsieh tse",
  "xu hsu tsui koh hui",
  "yang yeung yeo young duong",
  "ye yeh yip ip",
  "yu yue",
  "zeng tsang tseng",
  "zhang chang cheung teo truong jang",
  "zhao chao chiu",
  "zheng cheng chang tay trinh",
  "zhou chou chow chew chu",
  "zhu chu choo",
  "choi choe choy",
  "jung jeong chung cheong",
  "kang gang",
  "jo cho joe",
  "park pak bak bark bag",
  "ryu yoo yu ryoo",
  "seo suh so",
  "shin sin",
  "yoon yun youn",
  "nguyen nuyen nguen",
  "ouyang auyeung",
  "situ szeto",
  "han hon",
  "tang tong",
  "yuan yuen",
  "jia chia",
  "du to",
  "su so soo",
  "bai pai",
  "cui tsui choi",
  "ding ting",
  "fu foo",
  "gong kung",
  "kong hung kung",
  "mao mo",
  "meng mang",
  "qin chin",
  "shi shih",
  "tian tien",
  "tan tam",
  "xia hsia ha",
  "yan yen ngan",
  "yin yan",
  "zhong chung",
  "zou tsou",
  "kwon gwon kweon",
  "kim gim",
  "noh roh no",
  "moon mun",
  "baek paik back",
  "yim im lim",
  "woo u",
  "hwang whang",
].map((names) => names.split(" "));

/** Family names of other countries, in the same way, where they differ by more than a rule could tell. */
export const FAMILY_SPELLINGS = [
  "cohen kohn cohn kohen cohan coen cahn kahn",
  "levy levi lewy halevi levey",
  "katz kac kats",
  "schwartz schwarz shvarts swartz shwartz",
  "weiss vays weis vais",
  "rabinowitz rabinovich rabinovitz rabinovitch",
  "schneider snyder snider shnayder",
  "schmidt schmitt schmid schmitz",
  "smith smyth smythe",
  "meyer mayer maier meier myer",
  "johnson johnston johnsen jonson johansson",
  "thompson thomson thomsen tomson",
  "clark clarke",
  "vaughn vaughan",
  "stewart stuart steward",
  "reed reid read reade",
  "brown browne",
  "davis davies davys",
  "stevens stephens",
  "phillips philips",
  "moore moor more",
  "allen allan",
  "gray grey",
  "lee leigh lea",
  "green greene",
  "nguyen nuyen nguen",
  "horowitz horwitz hurwitz hurwicz gurvich gurevich",
  "sinclair stclair",
  "yarborough yarbrough yarboro yarbro",
  "burrows burroughs burrough",
  "theriault theriot terriault",
  "moskowitz moscowitz moskovitz moskovich",
  "goldstein goldshtein",
  "silverstein silberstein zilberstein",
  "silverman silberman zilberman",
  "friedman fridman freedman freeman",
  "rosen rozen",
  "gaddafi qadhafi kadafi",
  "hughes hewes",
  "burke bourke",
  "pierce pearce peirce",
  "pearson pierson",
  "shaw schaw",
  "olsen olson olsson",
  "larsen larson larsson",
  "nielsen nielson nelson nilsson",
  "petersen peterson pedersen petersson",
  "hansen hanson hansson",
  "christensen christianson christenson",
  "jensen jenson",
  "andersen anderson andersson",
  "sorensen sorenson",
  "kaufman kauffman kaufmann coffman",
  "zimmerman zimmermann",
  "hoffman hofmann hoffmann huffman",
  "wagner wagoner waggoner",
  "bauer bower",
  "fischer fisher",
  "weber webber veber",
  "keller kellar",
  "koch cook",
  "kramer cramer kraemer",
  "krueger kruger",
  "schroeder schroder shrader schrader",
  "schaefer schafer shafer shaffer sheaffer",
  "schultz schulz shultz schulze",
  "stein stine",
  "weinstein vainshtein vaynshteyn",
  "beck bek",
  "cunningham conyngham",
  "donahue donohue donoghue",
  "dougherty doherty daugherty",
  "flanagan flannigan",
  "gallagher gallaher",
  "hennessy hennessey",
  "mahoney mahony",
  "maloney moloney",
  "oneil oneill oneal",
  "reilly riley reily oreilly",
  "sullivan osullivan",
  "connor oconnor",
  "neill neal neil niel",
  "brien obrien",
  "keefe okeefe keeffe okeeffe",
  "malley omalley",
  "donnell odonnell",
  "connell oconnell",
  "dwyer odwyer",
  "grady ogrady",
  "leary oleary",
  "rourke orourke rorke",
  "shea oshea",
  "toole otoole",
  "hara ohara",
  "flaherty oflaherty",
  "gorman ogorman",
  "callaghan callahan",
  "mcgee magee mcghee",
  "ramirez ramires",
  "vasquez vazquez velasquez",
  "velazquez velasquez",
  "jimenez gimenez ximenez",
  "mejia mexia",
  "ibarra ybarra",
  "escobedo escovedo",
  "aziz asis",
  "khan kahn",
  "hussain hussein hosein",
  "patel patil",
  "singh sing sinha",
  "chaudhry chowdhury choudhury chaudhary choudhary",
  "sheikh shaikh shaykh",
  "syed sayed said saeed",
  "mukherjee mukerji mookerjee mukhopadhyay",
  "banerjee banerji bandyopadhyay",
  "chatterjee chatterji chattopadhyay",
  "agarwal aggarwal agrawal",
].map((names) => names.split(" "));
